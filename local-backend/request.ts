import type { Context } from 'hono';

/** The JSON object that was sent; anything else is refused like broken JSON. */
export async function jsonBody(c: Context): Promise<Record<string, unknown>> {
	const body = await c.req.json();
	if (typeof body !== 'object' || body === null || Array.isArray(body))
		throw new SyntaxError('Not a JSON object');
	return body;
}

export const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export function limitOf(c: Context, fallback: number): number {
	const limit = Math.floor(Number(c.req.query('limit')));
	return limit > 0 ? limit : fallback;
}
