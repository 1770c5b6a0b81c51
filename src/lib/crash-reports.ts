import { CRASH_REPORTER_DSN } from '$app/env/public';

let reporter: ReturnType<typeof start> | undefined;

async function start() {
	// Taken by name, so that the build leaves out the rest of the package
	const { captureException, flush, init } = await import('@sentry/browser');
	// Without its integrations it watches nothing: no breadcrumbs, no wrapped requests
	init({ dsn: CRASH_REPORTER_DSN, defaultIntegrations: false });
	return { captureException, flush };
}

/** Reports a failure and waits at most a second for its delivery; never fails itself. */
export async function reportCrash(
	error: unknown,
	tags: Record<string, string>,
	extra: Record<string, unknown>
): Promise<void> {
	if (!CRASH_REPORTER_DSN) return;
	const deliver = async () => {
		const { captureException, flush } = await (reporter ??= start());
		captureException(error, { tags, extra });
		await flush(1000);
	};
	const limit = new Promise<void>((resolve) => setTimeout(resolve, 1000));
	await Promise.race([deliver().catch(() => {}), limit]);
}
