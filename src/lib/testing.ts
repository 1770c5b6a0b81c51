/** A token that reads like the backend's, for tests. */
export function tokenFor(name: string, secondsLeft = 3600): string {
	const exp = Math.floor(Date.now() / 1000) + secondsLeft;
	return `head.${btoa(JSON.stringify({ sub: name, exp }))}.sign`;
}

export const json = (body: unknown, status = 200) =>
	new Response(JSON.stringify(body), {
		status,
		headers: { 'Content-Type': 'application/json' }
	});

/** An answer that arrives when the test says so. */
export function deferred<T>() {
	let resolve!: (value: T) => void;
	const promise = new Promise<T>((r) => (resolve = r));
	return { promise, resolve };
}
