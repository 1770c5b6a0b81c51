type Draft = { to: string[]; subject: string; body: string };

/** Opens a message in the person's own mail program, which is where it is sent from. */
export function openMailDraft({ to, subject, body }: Draft): void {
	const addresses = to.map((address) => encodeURIComponent(address).replace('%40', '@'));
	const link = document.createElement('a');
	link.href = `mailto:${addresses.join(',')}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
	link.click();
}
