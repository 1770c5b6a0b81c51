import { reportCrash } from '../crash-reports.ts';
import { sendFeedback } from '../feedback/feedback.ts';
import { local } from '../storage.ts';
import { getShellPlatform } from '../platform.ts';

const REPORTED_KEY = 'push_registration_failure_reported';

const happened = {
	registration_error: 'registration failed',
	register_threw: 'register() threw'
};

function messageOf(error: unknown): string {
	if (error instanceof Error) return error.message;
	if (typeof error === 'string') return error;
	try {
		return JSON.stringify(error) ?? String(error);
	} catch {
		return String(error);
	}
}

/** A phone that can't receive pushes can't ring, so the app tells us by itself, once for each cause. */
export async function reportPushFailure(kind: keyof typeof happened, error: unknown) {
	const platform = getShellPlatform();
	const message = messageOf(error);
	console.error(`[NativePush] ${kind} on ${platform}: ${message}`);
	void reportCrash(
		new Error(`Native push ${kind}: ${message}`, { cause: error }),
		{ native_push: kind, platform },
		{ error }
	);

	const signature = [kind, platform, message].join('|');
	if (local.get(REPORTED_KEY) === signature) return;
	try {
		await sendFeedback({
			kind: 'issue',
			message: `[auto] Native push ${happened[kind]} on ${platform}: ${message}
Filed by the app itself. Incoming calls cannot ring this device until push registration works.`
		});
		local.set(REPORTED_KEY, signature);
		console.log('[NativePush] Registration failure filed as feedback');
	} catch (failure) {
		console.warn('[NativePush] Could not file the registration failure:', failure);
	}
}
