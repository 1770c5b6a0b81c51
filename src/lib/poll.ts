/**
 * Runs something again and again, each time one interval after the last run has ended, until the
 * function that comes back is called. A run that fails doesn't end the polling.
 */
export function poll(run: () => unknown, ms: number): () => void {
	let timer: ReturnType<typeof setTimeout>;
	let stopped = false;
	const next = () => {
		timer = setTimeout(async () => {
			try {
				await run();
			} catch (error) {
				console.debug('A poll failed:', error);
			}
			if (!stopped) next();
		}, ms);
	};
	next();
	return () => {
		stopped = true;
		clearTimeout(timer);
	};
}
