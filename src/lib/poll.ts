/**
 * Runs `step` every `ms` (the first time after `ms`), each run only once the last has ended,
 * until the returned function is called or `step` answers false.
 */
export function poll(step: () => unknown, ms: number): () => void {
	let stopped = false;
	let timer = setTimeout(run, ms);
	async function run() {
		let goOn: unknown;
		try {
			goOn = await step();
		} catch (error) {
			console.error('Polling failed:', error);
		}
		if (!stopped && goOn !== false) timer = setTimeout(run, ms);
	}
	return () => {
		stopped = true;
		clearTimeout(timer);
	};
}
