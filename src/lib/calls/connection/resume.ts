import { session } from '../../storage.ts';
import { isActiveElsewhere, type Call } from '../call.ts';

const RESUME_KEY = 'ql.call.resume';
export const RESUME_MAX_ATTEMPTS = 2;
export const RESUME_MAX_AGE_MS = 12_000;

/** What a page that goes away during a call leaves for the one after it, in the same tab. */
export type CallResumeRecord = {
	callId: number;
	/** When the page left */
	at: number;
	deviceId: string;
	/** How many times in a row this call has been left */
	attempt: number;
};

const isCallId = (id: unknown): id is number => Number.isInteger(id) && (id as number) > 0;

/** The attempt of the last record taken, from which the next one counts on */
let lastAttempt = 0;

export function writeResumeRecord(callId: number, deviceId: string) {
	if (!isCallId(callId)) return;
	const record: CallResumeRecord = {
		callId,
		at: Date.now(),
		deviceId,
		attempt: lastAttempt + 1
	};
	session.set(RESUME_KEY, JSON.stringify(record));
}

/** The record, which works once. */
export function takeResumeRecord(): CallResumeRecord | null {
	const record = readRecord(session.getJson(RESUME_KEY));
	clearResumeRecord();
	lastAttempt = record?.attempt ?? 0;
	return record;
}

export const clearResumeRecord = () => session.remove(RESUME_KEY);

export function readRecord(stored: unknown): CallResumeRecord | null {
	if (!stored || typeof stored !== 'object') return null;
	const { callId, at, deviceId, attempt } = stored as Partial<CallResumeRecord>;
	if (!isCallId(callId) || !Number.isFinite(at) || !deviceId || typeof deviceId !== 'string')
		return null;
	return { callId, at: at!, deviceId, attempt: Number.isFinite(attempt) ? attempt! : 0 };
}

/** Whether a reloaded page goes on with its call by itself, asks first, or leaves it alone. */
export function resumeDecision(
	record: CallResumeRecord | null,
	live: Call | undefined,
	deviceId: string,
	now = Date.now()
): 'ignore' | 'offer' | 'resume' {
	if (!record || !live || live.id !== record.callId || live.status !== 'accepted') return 'ignore';
	if (!deviceId || record.deviceId !== deviceId || isActiveElsewhere(live, deviceId))
		return 'ignore';
	const age = now - record.at;
	const isLate = age < 0 || age > RESUME_MAX_AGE_MS;
	return isLate || record.attempt >= RESUME_MAX_ATTEMPTS ? 'offer' : 'resume';
}
