import { openDB, type DBSchema, type IDBPDatabase } from 'idb';

/** A recording whose pieces lie on the device, in case its page goes before it is sent. */
export type KeptRecording = {
	id: string;
	userId: string;
	type: string;
	seconds: number;
	/** In milliseconds */
	startedAt: number;
};

interface Database extends DBSchema {
	recordings: { key: string; value: KeptRecording };
	pieces: {
		key: number;
		value: { recordingId: string; piece: Blob };
		indexes: { recordingId: string };
	};
}

let opening: Promise<IDBPDatabase<Database>> | undefined;

const database = () =>
	(opening ??= openDB<Database>('quillora-recordings', 1, {
		upgrade(db) {
			db.createObjectStore('recordings', { keyPath: 'id' });
			const pieces = db.createObjectStore('pieces', { autoIncrement: true });
			pieces.createIndex('recordingId', 'recordingId');
		},
		// The browser may close it at any time, as phones do in the background
		terminated() {
			opening = undefined;
		}
	}));

/** Adds what was recorded since the last piece. */
export async function keepPiece(recording: KeptRecording, piece: Blob): Promise<void> {
	const change = (await database()).transaction(['recordings', 'pieces'], 'readwrite');
	await Promise.all([
		change.objectStore('recordings').put(recording),
		change.objectStore('pieces').add({ recordingId: recording.id, piece }),
		change.done
	]);
}

export async function keptRecordingsOf(userId: string): Promise<KeptRecording[]> {
	const recordings = await (await database()).getAll('recordings');
	return recordings
		.filter((recording) => recording.userId === userId)
		.sort((a, b) => b.startedAt - a.startedAt);
}

export async function piecesOf(id: string): Promise<Blob[]> {
	const pieces = await (await database()).getAllFromIndex('pieces', 'recordingId', id);
	return pieces.map(({ piece }) => piece);
}

export async function forgetRecording(id: string): Promise<void> {
	const change = (await database()).transaction(['recordings', 'pieces'], 'readwrite');
	const pieces = change.objectStore('pieces');
	const keys = await pieces.index('recordingId').getAllKeys(id);
	await Promise.all([
		change.objectStore('recordings').delete(id),
		...keys.map((key) => pieces.delete(key)),
		change.done
	]);
}
