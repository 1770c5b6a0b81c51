import { isPushAvailable, isPushSubscribed } from '#lib/push/push.ts';
import type { PhonePlatform } from './install-options.ts';

/** The worker that knows may never answer */
const PUSH_CHECK_TIMEOUT_MS = 4000;

export function guessDevicePlatform(
	userAgent: string,
	touchPoints: number
): PhonePlatform | 'unknown' {
	const agent = userAgent.toLowerCase();
	if (agent.includes('android')) return 'android';
	// Tablets of this maker pass for its desktops, which have no touch screen
	const isTablet = agent.includes('macintosh') && touchPoints > 1;
	return isTablet || /iphone|ipad|ipod/.test(agent) ? 'ios' : 'unknown';
}

export type PushStatus = 'unsupported' | 'subscribed' | 'unsubscribed' | 'unknown';

/** Whether a call can reach this device. */
export async function checkPush(push = { isPushAvailable, isPushSubscribed }): Promise<PushStatus> {
	try {
		if (!(await inTime(push.isPushAvailable()))) return 'unsupported';
		return (await inTime(push.isPushSubscribed())) ? 'subscribed' : 'unsubscribed';
	} catch {
		return 'unknown';
	}
}

function inTime(answer: Promise<boolean>): Promise<boolean> {
	const { promise, reject } = Promise.withResolvers<never>();
	const timer = setTimeout(reject, PUSH_CHECK_TIMEOUT_MS);
	return Promise.race([answer, promise]).finally(() => clearTimeout(timer));
}
