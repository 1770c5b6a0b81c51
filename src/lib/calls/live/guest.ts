import { apiUrl } from '../../api/addresses.ts';
import { createData } from '../../api/create-data.ts';
import { fetchAnswer } from '../../api/fetch-answer.ts';
import { tidied } from '../../api/list.ts';
import { path, query } from '../../api/path.ts';
import { ApiError, refusalText, TROUBLED } from '../../api/refusal.ts';
import { isLiveRoomInvite, type LiveRoomInvite } from './live-room.ts';

/** What an invite link leads to. */
export type InvitePreview = {
	meeting_name: string;
	inviter_name?: string | null;
};

/** The complete address of a video room, with the pass that lets somebody in. */
export type JitsiRoomLink = { room_url: string };

/** One finished meeting as somebody without an account may read it. */
export type GuestRecap = {
	meeting_name: string;
	meeting_date: string;
	participant_count: number;
	summary?: string | null;
	action_items?: { title: string; description?: string | null }[] | null;
	transcript?: string | null;
};

type Texts = Record<number, string>;

const INVALID = 'Invite link is invalid or expired.';
const CROWDED = 'Too many join attempts. Please wait a moment and try again.';

/**
 * Guests have no sign-in that could be renewed: a refusal, even a 401, is about their link alone and
 * leads nobody to the login page.
 */
async function request(address: string, body?: object): Promise<Response> {
	return fetchAnswer(apiUrl(address), {
		method: body ? 'POST' : 'GET',
		headers: { 'Content-Type': 'application/json' },
		...(body && { body: JSON.stringify(body) })
	});
}

async function answerOf<Answer>(response: Response, texts: Texts, otherwise: string) {
	const { ok, status } = response;
	if (!ok) throw new ApiError(texts[status] ?? (status >= 500 ? TROUBLED : otherwise), status);
	return tidied<Answer>(await response.json());
}

async function logged<Answer>(doing: string, run: () => Promise<Answer>): Promise<Answer> {
	try {
		return await run();
	} catch (error) {
		console.error(`[GUEST] Error ${doing}:`, error);
		throw error;
	}
}

export async function getInvitePreview(invite: string): Promise<InvitePreview> {
	const response = await request(`/api/v1/guest/invite/preview${query({ invite })}`);
	return answerOf(response, { 401: INVALID }, 'Failed to load invite details.');
}

/** Null when no live room takes this guest now, which is no failure. */
export async function joinLiveAsGuest(
	invite_token: string,
	display_name: string
): Promise<LiveRoomInvite | null> {
	const response = await request('/api/v1/meetings/live/guest', { invite_token, display_name });
	if ([404, 405, 409].includes(response.status)) return null;
	const texts = { 401: INVALID, 403: INVALID, 429: CROWDED };
	const answer: unknown = await answerOf(response, texts, 'Failed to join meeting');
	return isLiveRoomInvite(answer) ? answer : null;
}

type JitsiGuest = { room?: string; name: string; email?: string; invite?: string };

export const requestGuestToken = ({ room, name, email, invite }: JitsiGuest) =>
	logged('requesting guest token', async () => {
		const response = await request('/api/v1/jitsi/guest-token', {
			guest_name: name,
			room: room || undefined,
			guest_email: email || undefined,
			invite_token: invite || undefined
		});
		if (response.status === 400)
			throw new Error(refusalText(await response.json().catch(() => null)) ?? 'Invalid request');
		const texts = {
			404: "Meeting hasn't started yet. Please ask the host to start first.",
			403: INVALID,
			429: CROWDED
		};
		return answerOf<JitsiRoomLink>(response, texts, 'Failed to join meeting');
	});

/** The video room for somebody who is signed in. */
export async function tokenFromInvite(invite: string): Promise<JitsiRoomLink> {
	if (!invite.trim()) throw new Error('Invite link is missing a token.');
	try {
		return await createData('/api/v1/jitsi/token-from-invite', { invite_token: invite.trim() });
	} catch (error) {
		console.error('[JITSI] Error requesting token from invite:', error);
		throw error;
	}
}

export const claimGuestAccess = (token: string) =>
	logged('claiming guest access', async () => {
		const texts = {
			401: 'This link has expired. Request a new one from the meeting host.',
			403: 'You were not a participant in this meeting.'
		};
		const response = await request(path`/api/v1/guest/claim/${token}`);
		return answerOf<GuestRecap>(response, texts, 'Failed to load meeting.');
	});

export const requestMagicLinkByToken = (token: string, guest_email: string) =>
	logged('requesting new magic link by token', async () => {
		const body = { token, guest_email };
		const response = await request('/api/v1/guest/request-magic-link-by-token', body);
		if (!response.ok) throw new Error('Failed to request new magic link');
	});
