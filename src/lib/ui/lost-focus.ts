import { tick } from 'svelte';

/** What can hold the focus, also when only code gives it */
export const focusable =
	'a[href], :is(button, input, select, textarea):not(:disabled), summary, [contenteditable="true"], [controls], [tabindex]';

const isGone = (element: Element) => !element.isConnected || !!element.closest('[inert]');

function isLost() {
	const active = document.activeElement;
	return !active || active === document.body || isGone(active);
}

/** Gives an element the focus when the one that had it has gone, such as a pressed button. */
export function takeLostFocus(element: HTMLElement): void {
	if (isLost()) element.focus({ preventScroll: true });
}

function focusWithin(element: Element): boolean {
	if (isGone(element)) return false;
	for (const stop of [element, ...element.querySelectorAll(focusable)]) {
		(stop as HTMLElement).focus?.({ preventScroll: true });
		if (document.activeElement === stop) return true;
	}
	return false;
}

/**
 * Remembers where an element stands. The function that comes back brings a lost focus there again:
 * to the element, or to what has taken its place, such as the row that moved up.
 */
export function rememberPlace(element = document.activeElement): () => void {
	const places: { parent: Element; index: number }[] = [];
	// What lies further out belongs to no one page or dialog
	for (let at = element; at?.parentElement?.closest('main *, [role=dialog]'); at = at.parentElement)
		places.push({ parent: at.parentElement, index: [...at.parentElement.children].indexOf(at) });

	return () => {
		if (!element || !isLost()) return;
		if (!isGone(element)) return (element as HTMLElement).focus({ preventScroll: true });
		for (const { parent, index } of places) {
			if (isGone(parent)) continue;
			const near = [...parent.children];
			if ([...near.slice(index), ...near.slice(0, index).reverse()].some(focusWithin)) return;
		}
	};
}

/**
 * Called before a change of the page that may take the element with the focus away, or with the work
 * that leads to one.
 */
export async function keepPlace(work?: Promise<unknown>): Promise<void> {
	const goBack = rememberPlace();
	await work;
	await tick();
	goBack();
}
