/** Answers whether the text is in the clipboard now: browsers refuse it without a tap or a permission. */
export async function copyText(text: string): Promise<boolean> {
	try {
		await navigator.clipboard.writeText(text);
		return true;
	} catch {
		return false;
	}
}
