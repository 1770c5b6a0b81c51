/** Walks the rows of an open menu by keyboard; for the menu's own `keydown`. */
export function handleMenuKey(event: KeyboardEvent, button: HTMLElement, close: () => void): void {
	const menu = event.currentTarget as HTMLElement;
	const rows = [...menu.querySelectorAll<HTMLElement>('[role^=menuitem]')];
	const at = rows.indexOf(document.activeElement as HTMLElement);
	const target = {
		ArrowDown: rows[at + 1] ?? rows[0],
		ArrowUp: rows[at - 1] ?? rows.at(-1),
		Home: rows[0],
		End: rows.at(-1),
		Escape: button,
		// The key itself then leads on from the button
		Tab: button
	}[event.key];
	if (!target) return;
	if (event.key !== 'Tab') event.preventDefault();
	target.focus();
	if (target === button) close();
}
