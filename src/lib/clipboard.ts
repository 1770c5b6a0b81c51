/** Where the clipboard itself is out of reach, as on a plain-http page of the house's network. */
function copySelected(text: string): boolean {
	const before = document.activeElement as HTMLElement | null;
	const field = document.createElement('textarea');
	field.value = text;
	field.className = 'fixed opacity-0';
	document.body.append(field);
	field.select();
	try {
		return document.execCommand('copy');
	} catch {
		return false;
	} finally {
		field.remove();
		before?.focus({ preventScroll: true });
	}
}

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
