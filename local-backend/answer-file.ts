import { ReadableStream } from 'node:stream/web';
import type { Context } from 'hono';
import { readPieces, type StoredFile } from './store.ts';

/** Answers a stored file, or the range of it that a player asked for, piece by piece. */
export function answerFile(c: Context, file: StoredFile): Response {
	const range = /^bytes=(?=.*\d)(\d*)-(\d*)$/.exec(
		(c.req.method === 'GET' && c.req.header('Range')) || ''
	);
	let from = 0;
	let to = file.size;
	if (range) {
		const [, first, last] = range;
		if (first) from = Number(first);
		else from = Math.max(0, to - Number(last));
		if (first && last) to = Math.min(to, Number(last) + 1);
	}
	c.header('Accept-Ranges', 'bytes');
	if (range && from >= to) {
		c.header('Content-Range', `bytes */${file.size}`);
		return c.body(null, 416);
	}
	if (range) c.header('Content-Range', `bytes ${from}-${to - 1}/${file.size}`);
	c.header('Content-Length', String(to - from));
	c.header('Content-Type', file.type || 'application/octet-stream');
	// What somebody uploaded neither runs as a page of the app nor asks for a password in its name
	c.header('X-Content-Type-Options', 'nosniff');
	c.header('Content-Security-Policy', "script-src 'none'; form-action 'none'");
	const pieces = ReadableStream.from(readPieces(file, from, to));
	return c.body(pieces as globalThis.ReadableStream, range ? 206 : 200);
}
