import { parseTime } from '../time.ts';
import type { LiveRoomInvite } from './live/live-room.ts';

export type CallStatus = 'ringing' | 'accepted' | 'ended' | 'failed' | 'declined' | 'missed';

/** A one-to-one call as the backend reports it to one of its two sides. */
export type Call = {
	id: number;
	status: CallStatus;
	/** The signed-in user placed this call */
	is_caller: boolean;
	other_party?: string | null;
	answered_at?: string | null;
	/** Which of this user's devices carries the call */
	active_device_id?: string | null;
	self_muted?: boolean | null;
	self_video?: boolean | null;
	other_video?: boolean | null;
	video_allowed?: boolean;
	/** How many of the callee's devices rang; in the answer to placing a call */
	rang_devices?: number;
} & Partial<LiveRoomInvite>;

export const TERMINAL_CALL_STATUSES: CallStatus[] = ['ended', 'failed', 'declined', 'missed'];

export const isOver = (call: Pick<Call, 'status'>) => TERMINAL_CALL_STATUSES.includes(call.status);

/** What the user reads when the other side or the backend has ended a call; mostly nothing. */
export function callEndText(status: CallStatus, isCaller: boolean): string | null {
	if (status === 'failed') return 'The call failed.';
	if (isCaller && status === 'declined') return 'Call declined.';
	if (isCaller && status === 'missed') return 'No answer.';
	return null;
}

export const isActiveElsewhere = (call: Call, deviceId: string): boolean =>
	call.status === 'accepted' && !!call.active_device_id && call.active_device_id !== deviceId;

const replaceable = [
	'answered_at',
	'active_device_id',
	'self_muted',
	'self_video',
	'other_video',
	'video_allowed'
] as const;

/**
 * The held call with the news about it. Null replaces what was known, an absent field keeps it; a
 * name is never lost. Without any news it is the held record itself.
 */
export function mergeCall(held: Call, news: Call): Call {
	const merged = {
		...held,
		status: news.status,
		other_party: news.other_party ?? held.other_party,
		...Object.fromEntries(
			replaceable.filter((key) => news[key] !== undefined).map((key) => [key, news[key]])
		)
	};
	return isSameCallState(held, merged) ? held : merged;
}

const isSameCallState = (a: Call, b: Call) =>
	a.status === b.status &&
	a.other_party === b.other_party &&
	replaceable.every((key) => a[key] === b[key]);

/** Whom to name when nothing rang on the other side; null when something did. */
export const calleeNotReachableName = ({ rang_devices, other_party }: Call): string | null =>
	rang_devices === 0 ? other_party?.trim() || 'They' : null;

export const NOT_REACHABLE_NOTICE_MS = 6000;

export const notReachableNoticeDue = (
	elapsedMs: number,
	threshold = NOT_REACHABLE_NOTICE_MS
): boolean => Number.isFinite(elapsedMs) && elapsedMs >= threshold;

export function callElapsedSeconds(
	answeredAt: string | null | undefined,
	now = Date.now()
): number | null {
	const since = parseTime(answeredAt);
	return since && Math.max(0, Math.floor((now - since.getTime()) / 1000));
}

/** "0:07", "75:00": the minutes of a call have no limit. */
export function formatClock(seconds: number): string {
	const whole = Math.max(0, Math.floor(seconds));
	return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}
