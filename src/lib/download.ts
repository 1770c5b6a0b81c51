/** Hands data from memory to the user as a file. */
export function download(data: Blob | string, name: string, type = 'text/plain') {
	const url = URL.createObjectURL(data instanceof Blob ? data : new Blob([data], { type }));
	const link = document.createElement('a');
	link.href = url;
	link.download = name;
	link.click();
	// The browser reads the address after the click has ended
	setTimeout(() => URL.revokeObjectURL(url), 60_000);
}
