import { createHash, randomBytes } from 'node:crypto';
import { db, lasting } from './database.ts';

/** What a row holds of a file; its bytes lie in the store, in pieces. */
export type StoredFile = { id: string; type: string; size: number };

const PIECE = 2 ** 20;

const addPiece = db.prepare('INSERT OR IGNORE INTO pieces VALUES (?, ?, ?)');
const lastPieceUpTo = db.prepare(
	'SELECT at, bytes FROM pieces WHERE file = ? AND at <= ? ORDER BY at DESC LIMIT 1'
);
const removeFrom = db.prepare('DELETE FROM pieces WHERE file = ? AND at >= ?');
const cutAt = db.prepare(
	'UPDATE pieces SET bytes = substr(bytes, 1, ?2 - at) WHERE file = ?1 AND at < ?2 AND at + length(bytes) > ?2'
);

/** Keeps bytes that are in memory anyway. The same bytes are kept once. */
export function keepFile(bytes: Uint8Array, type: string): StoredFile {
	const id = createHash('sha256').update(bytes).digest('hex');
	for (let at = 0; at < bytes.length; at += PIECE)
		addPiece.run(id, at, bytes.subarray(at, at + PIECE));
	return { id, type, size: bytes.length };
}

/** An empty file, for `writeFile` to fill. */
export function newFile(type: string): StoredFile {
	return { id: randomBytes(32).toString('hex'), type, size: 0 };
}

/**
 * Writes what arrives, from the given place on, and answers the file as it is then. What stood there
 * and behind gives way, so a part that broke off can be sent again.
 */
export async function writeFile(
	file: StoredFile,
	at: number,
	source: AsyncIterable<Uint8Array>
): Promise<StoredFile> {
	if (at > file.size) throw new RangeError('A file has no gaps');
	removeFrom.run(file.id, at);
	cutAt.run(file.id, at);
	const piece = Buffer.allocUnsafe(PIECE);
	let size = at;
	let filled = 0;
	const write = () => {
		addPiece.run(file.id, size, piece.subarray(0, filled));
		size += filled;
		filled = 0;
	};
	for await (const bytes of source)
		for (let used = 0; used < bytes.length;) {
			const part = bytes.subarray(used, used + PIECE - filled);
			piece.set(part, filled);
			used += part.length;
			filled += part.length;
			if (filled === PIECE) write();
		}
	if (filled) write();
	return { ...file, size };
}

/** The bytes from one place up to another, piece by piece. */
export function* readPieces({ id, size }: StoredFile, from = 0, to = size) {
	while (from < to) {
		const piece = lastPieceUpTo.get(id, from);
		const start = Number(piece?.at);
		const bytes = (piece?.bytes as Uint8Array<ArrayBuffer>)?.subarray(from - start, to - start);
		if (!bytes?.length) throw new Error('A stored file lacks some of its bytes');
		yield bytes;
		from += bytes.length;
	}
}

/** A whole small file. Answer a large one with `answerFile`. */
export const readFile = (file: StoredFile): Uint8Array<ArrayBuffer> =>
	Buffer.concat([...readPieces(file)]);

/** Makes room: the bytes of files that no row mentions any more. */
function dropForgotten() {
	const forgotten = new Set(
		db
			.prepare('SELECT DISTINCT file FROM pieces')
			.all()
			.map(({ file }) => String(file))
	);
	if (!forgotten.size) return;
	for (const { json } of db.prepare('SELECT json FROM rows WHERE json IS NOT NULL').iterate())
		for (const [id] of String(json).matchAll(/[0-9a-f]{64}/g)) forgotten.delete(id);
	for (const id of forgotten) removeFrom.run(id, 0);
}
// At the start alone, when no upload is under way whose row is still to come
if (!lasting.latestRun) dropForgotten();
