/** What the page says of a failure; other texts stay as they are. */
export function contactsErrorText(text: string): string {
	if (/\b403\b/.test(text))
		return 'You do not have access to these contacts. Ask the owner to share them with you.';
	if (/\b401\b/.test(text)) return 'Your session has expired. Sign in again to see your contacts.';
	return text;
}
