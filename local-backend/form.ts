import type { Context } from 'hono';
import * as v from 'valibot';
import { checked, refuse } from './request.ts';
import { newFile, writeFile, type StoredFile } from './store.ts';

export type SentFile = StoredFile & { name: string };

/** A field with a file. One that was left out, or has no bytes, is refused with the text. */
export const sentFile = (missing: string) =>
	v.custom<SentFile>((value) => typeof value === 'object' && (value as SentFile).size > 0, missing);

/** The parts of a form as they arrive, so that no large file is ever in memory. */
class Parts {
	#source: AsyncIterator<Uint8Array>;
	#rest: Buffer = Buffer.alloc(0);

	constructor(source: AsyncIterable<Uint8Array>) {
		this.#source = source[Symbol.asyncIterator]();
	}

	/** What comes before the mark; the mark itself is skipped. */
	async *before(mark: string): AsyncGenerator<Buffer> {
		for (;;) {
			const end = this.#rest.indexOf(mark);
			// The mark may have begun to arrive
			const sure = end < 0 ? Math.max(0, this.#rest.length - mark.length + 1) : end;
			if (sure) yield this.#rest.subarray(0, sure);
			this.#rest = this.#rest.subarray(end < 0 ? sure : end + mark.length);
			if (end >= 0) return;
			const { done, value } = await this.#source.next();
			if (done) refuse(422, 'The form is incomplete');
			this.#rest = Buffer.concat([this.#rest, value]);
		}
	}

	async textBefore(mark: string): Promise<string> {
		return Buffer.concat(await Array.fromAsync(this.before(mark))).toString();
	}
}

/** So that the first and the last part look like those between. */
async function* framed(body: AsyncIterable<Uint8Array>) {
	yield Buffer.from('\r\n');
	yield* body;
	yield Buffer.from('\r\n\r\n');
}

const attribute = (head: string, name: string) =>
	new RegExp(`; ${name}="([^"]*)"`, 'i').exec(head)?.[1]?.replaceAll('%22', '"');

/** The sent form in the wanted shape; its files are in the store already. A refusal otherwise. */
export async function formOf<S extends v.GenericSchema>(
	c: Context,
	schema: S
): Promise<v.InferOutput<S>> {
	const boundary = /^multipart\/form-data;.*boundary="?([^";]+)/i.exec(
		c.req.header('Content-Type') ?? ''
	)?.[1];
	if (!boundary || !c.req.raw.body) refuse(422, 'Send a form');
	const end = `\r\n--${boundary}`;
	const parts = new Parts(framed(c.req.raw.body as unknown as AsyncIterable<Uint8Array>));
	const fields: Record<string, string | SentFile> = {};
	await parts.textBefore(end);
	for (;;) {
		const head = await parts.textBefore('\r\n\r\n');
		if (head.startsWith('--')) break;
		const field = attribute(head, 'name') ?? '';
		const name = attribute(head, 'filename');
		if (name === undefined) fields[field] = await parts.textBefore(end);
		else {
			const type = /^content-type: *(.*)$/im.exec(head)?.[1]?.trim() ?? '';
			fields[field] = { ...(await writeFile(newFile(type), 0, parts.before(end))), name };
		}
	}
	return checked(schema, fields);
}
