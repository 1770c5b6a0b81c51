import type { Context } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import * as v from 'valibot';
import type { Table } from './store.ts';

/** Ends a request with a refusal; `detail` is what the client may show. */
export class Refusal extends Error {
	status: ContentfulStatusCode;
	detail: unknown;

	constructor(status: ContentfulStatusCode, detail: unknown) {
		super(String(detail));
		this.status = status;
		this.detail = detail;
	}
}

export function refuse(status: ContentfulStatusCode, detail: unknown): never {
	throw new Refusal(status, detail);
}

/** What was sent, in the wanted shape; a refusal with the first reason otherwise. */
export function checked<S extends v.GenericSchema>(schema: S, sent: unknown): v.InferOutput<S> {
	const result = v.safeParse(schema, sent, { abortEarly: true });
	if (result.success) return result.output;
	const [issue] = result.issues;
	const field = v.getDotPath(issue);
	// The schema's own texts speak for themselves
	const isOwn = !issue.message.startsWith('Invalid ');
	return refuse(422, isOwn || !field ? issue.message : `${field}: ${issue.message}`);
}

/** The JSON body in the wanted shape; a refusal otherwise. */
export async function bodyOf<S extends v.GenericSchema>(
	c: Context,
	schema: S
): Promise<v.InferOutput<S>> {
	const sent = await c.req.json().catch(() => refuse(422, 'The body is not valid JSON'));
	return checked(schema, sent);
}

/** Somebody's own row; what belongs to others doesn't exist for them. */
export function ownRow<Row extends { id: number; user_id: number }>(
	table: Table<Row>,
	id: unknown,
	person: { id: number },
	name: string
): Row {
	const row = table.get(Number(id));
	return row?.user_id === person.id ? row : refuse(404, `No such ${name}`);
}

/** A text with more than blanks in it; it arrives without those around it. */
export const filled = (missing: string) => v.pipe(v.string(missing), v.trim(), v.nonEmpty(missing));

/** The JSON object that was sent; anything else is refused like broken JSON. */
export const jsonBody = (c: Context): Promise<Record<string, unknown>> =>
	bodyOf(c, v.record(v.string(), v.unknown()));

export const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export function limitOf(c: Context, fallback: number): number {
	const limit = Math.floor(Number(c.req.query('limit')));
	return limit > 0 ? limit : fallback;
}
