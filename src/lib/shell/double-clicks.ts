/**
 * Whoever clicks twice by habit means one thing. When the first click has taken that thing away, as
 * a closed dialog or a row that left its list, the second must not hit what came in its place.
 */
export function ignoreStrayClicks(): () => void {
	let clicked: Element | null = null;
	function handleClick(event: MouseEvent) {
		const target = event.target as Element;
		// A click on a label arrives twice, the second time at its checkbox
		const control = target.closest('a, button') ?? target.closest('label')?.control ?? target;
		if (event.detail === 2 && control !== clicked) {
			event.preventDefault();
			event.stopPropagation();
		}
		clicked = control;
	}
	window.addEventListener('click', handleClick, true);
	return () => window.removeEventListener('click', handleClick, true);
}
