/** By then the rest of the page has come, or stays as it is */
const SETTLING_MS = 4000;
const ownMoves = ['wheel', 'touchstart', 'pointerdown', 'keydown'];

/**
 * Shows people who come back to the page the place that they left from. What lies above is still being
 * loaded and would push it away again, so it is held there until they move the page themselves.
 */
export function holdInView(place: HTMLElement): () => void {
	const observer = new ResizeObserver(() => place.scrollIntoView({ block: 'center' }));
	for (let at = place.parentElement; at; at = at.parentElement) observer.observe(at);
	const letGo = new AbortController();
	const { signal } = letGo;
	signal.addEventListener('abort', () => observer.disconnect());
	for (const move of ownMoves) addEventListener(move, () => letGo.abort(), { signal });
	const timer = setTimeout(() => letGo.abort(), SETTLING_MS);
	return () => {
		clearTimeout(timer);
		letGo.abort();
	};
}
