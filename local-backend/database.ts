import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/** Without a file everything is forgotten at the end, as tests want it. */
const file = process.env.DATA_FILE || ':memory:';

export const whereDataLies =
	file === ':memory:'
		? 'Data is kept in memory and forgotten at the end.'
		: `Data is kept in ${file}. To start afresh, stop Quillora and delete ${file}*`;

const SQLITE_BUSY = 5;

function open(): DatabaseSync {
	if (file !== ':memory:') mkdirSync(dirname(file), { recursive: true });
	const db = new DatabaseSync(file, { timeout: 1000 });
	try {
		db.exec(`
			PRAGMA locking_mode = EXCLUSIVE;
			PRAGMA journal_mode = WAL;
			PRAGMA synchronous = NORMAL;
			CREATE TABLE IF NOT EXISTS rows (kind, id INTEGER, json, PRIMARY KEY (kind, id)) WITHOUT ROWID;
			CREATE TABLE IF NOT EXISTS pieces (file, at INTEGER, bytes BLOB, PRIMARY KEY (file, at));
		`);
	} catch (error) {
		if (((error as { errcode?: number }).errcode ?? 0) % 256 !== SQLITE_BUSY) throw error;
		console.error(
			`\n  Quillora runs already with the data in ${file}.` +
				`\n  Stop it first, or give this one a port and data of its own:` +
				`\n  PORT=4200 DATA_FILE=.data/second.sqlite npm start\n`
		);
		process.exit(1);
	}
	return db;
}

/**
 * Hot reloading runs the backend's modules anew in the same process. What outlives that: the open
 * file, which is locked for every other opening, and which run is the latest.
 */
export const lasting: { db: DatabaseSync; latestRun?: object } = ((
	globalThis as { localBackend?: { db: DatabaseSync } }
).localBackend ??= { db: open() });

export const { db } = lasting;
