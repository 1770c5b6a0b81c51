/** Runs once at the next tap or key, the moment at which browsers let a page make sound. */
export function onNextTap(signal: AbortSignal, run: () => void) {
	const tapped = new AbortController();
	const once = () => {
		tapped.abort();
		run();
	};
	for (const name of ['pointerdown', 'touchend', 'keydown'])
		document.addEventListener(name, once, {
			capture: true,
			signal: AbortSignal.any([signal, tapped.signal])
		});
}
