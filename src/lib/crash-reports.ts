import { CRASH_REPORTER_DSN } from '$app/env/public';

let reporter: Promise<typeof import('@sentry/browser')> | undefined;

function start() {
	return import('@sentry/browser').then((sentry) => {
		// Without its integrations it watches nothing: no breadcrumbs, no wrapped requests
		sentry.init({ dsn: CRASH_REPORTER_DSN, defaultIntegrations: false });
		return sentry;
	});
}

/** Reports a failure and waits at most a second for its delivery; never fails itself. */
export async function reportCrash(
	error: unknown,
	tags: Record<string, string>,
	extra: Record<string, unknown>
): Promise<void> {
	if (!CRASH_REPORTER_DSN) return;
	const deliver = async () => {
		const sentry = await (reporter ??= start());
		sentry.captureException(error, { tags, extra });
		await sentry.flush(1000);
	};
	const limit = new Promise<void>((resolve) => setTimeout(resolve, 1000));
	await Promise.race([deliver().catch(() => {}), limit]);
}
