/** Answers whether the text is in the clipboard now: browsers refuse it without a tap or a permission. */
export async function copyText(text: string): Promise<boolean> {
	try {
		await navigator.clipboard.writeText(text);
		return true;
	} catch {
		return copySelected(text);
	}
}

/** The old way, which some web views allow when they refuse the other */
function copySelected(text: string): boolean {
	const focused = document.activeElement as HTMLElement | null;
	const area = document.createElement('textarea');
	area.value = text;
	area.readOnly = true;
	area.style.cssText = 'position: fixed; left: -100vw';
	// Outside an open dialog nothing can be selected
	(focused?.closest('dialog, [role=dialog]') ?? document.body).append(area);
	area.select();
	const copied = document.execCommand('copy');
	area.remove();
	focused?.focus({ preventScroll: true });
	return copied;
}
