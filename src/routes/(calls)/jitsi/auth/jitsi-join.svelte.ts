import { MEETING_HOST } from '$app/env/public';
import { apiUrl } from '#lib/api/addresses.ts';
import { fetchAnswer } from '#lib/api/fetch-answer.ts';
import { path, query } from '#lib/api/path.ts';
import { UNREACHABLE } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';

/** Making a pass is quick, and until it is there nothing else can be done here */
const TOKEN_MS = 15_000;

/** The way from a room's name into the room, which lies on another host. */
export class JitsiJoin {
	room = $state('');
	moderator = $state(false);
	joining = $state(false);
	error = $state('');
	status = $state('');

	#left = new AbortController();
	#open: (link: string) => void;
	#host: string;

	constructor(open = (link: string) => location.assign(link), host = MEETING_HOST) {
		this.#open = open;
		this.#host = host;
		if (!host) this.error = "Video meetings aren't set up here.";
	}

	get isSetUp() {
		return !!this.#host;
	}

	type = (room: string) => {
		this.room = room;
		if (this.isSetUp) this.error = '';
	};

	join = async () => {
		const room = this.room.trim();
		if (this.joining || !this.isSetUp) return;
		this.status = '';
		this.error = room ? '' : 'Please enter a room name';
		if (!room) return;
		const { token, signInId } = authStore;
		const { signal } = this.#left;
		if (!token) {
			this.error = 'No auth token found. Please log in first.';
			return;
		}
		this.joining = true;
		try {
			const answer = await fetchAnswer(apiUrl('/api/v1/jitsi/token'), {
				method: 'POST',
				signal: AbortSignal.any([signal, AbortSignal.timeout(TOKEN_MS)]),
				headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
				body: JSON.stringify({ room, moderator: this.moderator })
			});
			if (!answer.ok) {
				this.error = `Backend error: ${answer.status} - ${await answer.text()}`;
				return;
			}
			const { token: jwt } = await answer.json();
			// Somebody else may have signed in meanwhile
			if (signal.aborted || authStore.signInId !== signInId) return;
			console.log('[JITSI_AUTH_PAGE] Both tokens are there, opening the room');
			this.#open(this.#host + path`/${room}` + query({ jwt, quillora_token: token }));
		} catch (failure) {
			if (signal.aborted) return;
			const isUnreadable = failure instanceof SyntaxError;
			this.error = `Error: ${isUnreadable ? 'The answer could not be read.' : UNREACHABLE}`;
		} finally {
			this.joining = false;
		}
	};

	/** Nobody who has gone on to another page is taken into a room. */
	leave = () => this.#left.abort();
}
