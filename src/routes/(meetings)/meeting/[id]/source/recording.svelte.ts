import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { toRecord } from '#lib/meetings/loose-record.ts';
import { isMediaUuid } from '#lib/meetings/media-requests.ts';
import type { MeetingMedia, PlaybackSource } from '#lib/meetings/meeting.ts';
import { saveRecording } from '#lib/meetings/player/save-recording.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';
import { isDone } from '../processing.ts';

const MOST_REFRESHES = 3;
const PAUSE_MS = 2000;

const usable = (playback?: PlaybackSource | null) =>
	playback?.ready && playback.url ? playback : undefined;

export const playbackUrl = ({ playback, hls_url, media_url, stream_url }: MeetingMedia) =>
	usable(playback)?.url || hls_url || media_url || stream_url || null;

/** The single file or stream of a meeting, wherever the backend keeps it. */
export class Recording {
	/** Found elsewhere than in the meeting's record */
	#found = $state.raw<MeetingMedia>({});
	/** What came of looking for it */
	#search = $state<'open' | 'over' | 'failed'>('open');

	readonly media: MeetingMedia = $derived.by(() => ({
		...this.#meeting.record.media,
		...this.#found
	}));
	readonly url = $derived(playbackUrl(this.media));
	readonly isMissing = $derived.by(() => {
		const { status } = this.#meeting;
		return this.#search === 'over' && (isDone(status) || status === 'failed');
	});

	#meeting: OpenMeeting;
	#get: typeof apiClient.get;
	#refreshes = 0;
	#isRefreshing = false;

	constructor(meeting: OpenMeeting, get: typeof apiClient.get = apiClient.get) {
		this.#meeting = meeting;
		this.#get = get;
	}

	/** Whether nobody could say if there is one. */
	get isUnreachable() {
		return this.#search === 'failed';
	}

	/** Never fails: what was there stays. */
	load = async (): Promise<void> => {
		// With another address, which may differ in its token alone, a player would begin anew
		if (this.#found.playback) return;
		if (this.#search === 'failed') this.#search = 'open';
		let failed = false;
		const failsWith = (text: string) => (error: unknown) => {
			console.error(text, error);
			failed ||= !(error instanceof ApiError) || error.status >= 500;
		};
		await this.#findPlayback().catch(failsWith('Error loading playback state for meeting:'));
		if (!this.url)
			await this.#findUpload().catch(failsWith('Error loading legacy media for meeting:'));
		this.#search = failed && !this.url ? 'failed' : 'over';
	};

	/** For a player that got stuck: its address may have expired. */
	refresh = async (): Promise<void> => {
		if (this.#isRefreshing) return;
		this.#isRefreshing = true;
		try {
			while (this.#refreshes < MOST_REFRESHES) {
				this.#refreshes++;
				if (await this.#findPlayback()) break;
				if (this.#refreshes < MOST_REFRESHES)
					await new Promise((resolve) => setTimeout(resolve, this.#refreshes * PAUSE_MS));
			}
		} catch (error) {
			console.error('Unable to refresh playback source after player error:', error);
		} finally {
			this.#isRefreshing = false;
		}
	};

	/** Saves the file itself, where there is one beside the stream. */
	download = () => {
		const { playback, media_url, stream_url, filename, original_filename } = this.media;
		const file = playback?.source_type === 'hls' ? undefined : usable(playback)?.url;
		const url = file || media_url || stream_url || this.url;
		if (url) saveRecording(url, filename || original_filename);
	};

	async #findPlayback(): Promise<boolean> {
		const answer = toRecord(await this.#get(path`/api/v1/meetings/${this.#meeting.id}/playback`));
		const playback = usable((answer.playback ?? answer) as PlaybackSource);
		if (playback) this.#found = { ...this.#found, playback };
		return !!playback;
	}

	/** Older meetings leave it to their upload. */
	async #findUpload() {
		const { href } = this.#meeting.record;
		const upload = href?.startsWith('/media/') && href.slice('/media/'.length).trim();
		const key = upload || this.#meeting.id;
		const media = await this.#get<MeetingMedia>(
			isMediaUuid(key) ? path`/api/v1/media/${key}/status` : path`/api/v1/media/${key}`
		);
		if (playbackUrl({ ...this.media, ...media })) this.#found = media;
	}
}
