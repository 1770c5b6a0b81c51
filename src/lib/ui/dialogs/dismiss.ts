import type { Attachment } from 'svelte/attachments';

/**
 * Closes an open menu or panel when somebody turns away from it: by Escape, or by a press or the focus
 * elsewhere. For the element that holds the panel together with its button.
 */
export function closeWhenLeft(close: () => void): Attachment<HTMLElement> {
	return (root) => {
		function handleTurn({ target }: Event) {
			if (!root.contains(target as Node)) close();
		}
		function handleKey(event: KeyboardEvent) {
			// A menu or dialog may have taken the key for itself, or an input method
			if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
			event.preventDefault();
			root.querySelector<HTMLElement>('[aria-expanded=true]')?.focus();
			close();
		}
		const stop = new AbortController();
		const options = { capture: true, signal: stop.signal };
		document.addEventListener('pointerdown', handleTurn, options);
		document.addEventListener('focusin', handleTurn, options);
		document.addEventListener('keydown', handleKey, { signal: stop.signal });
		return () => stop.abort();
	};
}
