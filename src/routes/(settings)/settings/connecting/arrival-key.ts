/**
 * Reads what a callback page has put into the address, once. The router isn't told: it would bring the
 * key back with the history entry, and the success would show again.
 */
export function takeArrivalKey(name: string): string | null {
	const url = new URL(location.href);
	const value = url.searchParams.get(name);
	if (value === null) return null;
	url.searchParams.delete(name);
	history.replaceState(history.state, '', url);
	return value;
}
