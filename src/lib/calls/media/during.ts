/**
 * A step's result, or the signal's reason as soon as it is aborted: whoever waits for a permission
 * question or a network isn't held by it. What the step still brings is handed to `late`.
 */
export function during<T>(
	signal: AbortSignal,
	step: Promise<T>,
	late?: (result: T) => unknown
): Promise<T> {
	return new Promise((resolve, reject) => {
		const stop = () => reject(signal.reason);
		if (signal.aborted) stop();
		signal.addEventListener('abort', stop, { once: true });
		step.then((result) => {
			if (signal.aborted) late?.(result);
			signal.removeEventListener('abort', stop);
			resolve(result);
		}, reject);
	});
}
