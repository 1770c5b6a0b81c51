import { focusable, rememberPlace } from '../lost-focus.ts';

type Layer = { root: HTMLElement; onescape: () => void };

/** The open dialogs, the top-most last; the keyboard belongs to that one alone. */
const layers: Layer[] = [];

function keepTabInside(event: KeyboardEvent, root: HTMLElement) {
	const stops = [...root.querySelectorAll<HTMLElement>(focusable)].filter(
		(element) => element.tabIndex >= 0 && element.getClientRects().length > 0
	);
	const active = document.activeElement as HTMLElement;
	// A component with stops of its own, such as a calendar, leads on by itself
	if (active.shadowRoot && root.contains(active)) return;
	const at = stops.indexOf(active);
	const leaving = event.shiftKey ? at <= 0 : at === stops.length - 1 || !root.contains(active);
	if (!leaving) return;
	event.preventDefault();
	stops.at(event.shiftKey ? -1 : 0)?.focus();
}

function handleKey(event: KeyboardEvent) {
	// A menu inside the dialog may have taken the key for itself, or an input method
	if (event.defaultPrevented || event.isComposing) return;
	const top = layers.at(-1)!;
	if (event.key === 'Tab') keepTabInside(event, top.root);
	if (event.key === 'Escape') {
		event.preventDefault();
		top.onescape();
	}
}

function holdPage() {
	const { style, clientWidth } = document.documentElement;
	// The room that the scrollbar leaves is kept, so that the page doesn't jump sideways
	style.paddingRight = `${window.innerWidth - clientWidth}px`;
	document.body.style.overflow = 'hidden';
}

function releasePage() {
	document.documentElement.style.paddingRight = '';
	document.body.style.overflow = '';
}

/**
 * Puts a dialog on top of the others: Escape and Tab go to it, and the page behind stands still.
 * The function that comes back takes it away again and returns the focus to where it was.
 */
export function enterDialog(
	root: HTMLElement,
	onescape: () => void,
	before = document.activeElement
): () => void {
	const layer = { root, onescape };
	const goBack = rememberPlace(before);
	if (layers.length === 0) {
		window.addEventListener('keydown', handleKey);
		holdPage();
	}
	layers.push(layer);

	return () => {
		layers.splice(layers.indexOf(layer), 1);
		if (layers.length === 0) {
			window.removeEventListener('keydown', handleKey);
			releasePage();
		}
		const active = document.activeElement as HTMLElement | null;
		if (root.contains(active)) active!.blur();
		goBack();
	};
}

/** For keys that the page takes for itself: an open dialog hears them after it. */
export const isDialogOpen = () => layers.length > 0;
