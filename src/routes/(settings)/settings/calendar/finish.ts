import { messageOf } from '#lib/api/refusal.ts';
import type { Outcome } from '../connecting/outcome.ts';
import { oauthProvider } from './oauth-provider.ts';
import { completeCalendarAuthorization } from './requests.ts';

const SUCCESS_MS = 1500;
const DENIED_MS = 3000;
const FAILURE_MS = 4000;

const failed = (text: string, ms: number): Outcome => ({ failed: true, text, next: { ms } });

/** A calendar's provider sends people back with its answer. */
export async function finishCalendar(
	answer: URLSearchParams,
	complete = completeCalendarAuthorization
): Promise<Outcome> {
	const [error, code] = [answer.get('error'), answer.get('code')];
	if (error) return failed(`Authorization denied: ${error}`, DENIED_MS);
	if (!code) return failed('No authorization code received.', DENIED_MS);
	const provider = oauthProvider.get();
	try {
		await complete(provider, code, answer.get('state') ?? '');
	} catch (failure) {
		return failed(messageOf(failure, 'Failed to connect calendar.'), FAILURE_MS);
	}
	oauthProvider.forget();
	return {
		text: 'Taking you back to settings…',
		next: { key: { calendar_connected: provider }, ms: SUCCESS_MS }
	};
}
