import { openDB } from 'idb';
import { tellControlledWindows } from './windows.ts';

const OFFLINE_QUEUE = 'offline-captures';

type OfflineCapture = {
	id: string;
	/** Whose capture it is, as the access token names them */
	user: string;
	url: string;
	method: string;
	headers: Record<string, string>;
	mode: string;
	text: string | null;
	/** The recording as a data address */
	audio: string | null;
	/** Every other field of the form */
	fields: Record<string, string>;
	timestamp: number;
};

const openQueue = () =>
	openDB('quillora-offline', 1, { upgrade: (db) => void db.createObjectStore(OFFLINE_QUEUE) });

async function getOfflineQueue(): Promise<OfflineCapture[]> {
	const db = await openQueue();
	try {
		return (await db.get(OFFLINE_QUEUE, 'queue')) ?? [];
	} finally {
		db.close();
	}
}

/** Reads and writes in one transaction, so that changes made side by side all last. */
async function changeOfflineQueue(
	change: (queue: OfflineCapture[]) => OfflineCapture[]
): Promise<OfflineCapture[]> {
	const db = await openQueue();
	try {
		const transaction = db.transaction(OFFLINE_QUEUE, 'readwrite');
		const queue = change((await transaction.store.get('queue')) ?? []);
		await transaction.store.put(queue, 'queue');
		await transaction.done;
		return queue;
	} finally {
		db.close();
	}
}

/** The user whom an access token names, or nothing. */
function userOf(token: string): string | undefined {
	try {
		const payload = token.split('.')[1]!.replaceAll('-', '+').replaceAll('_', '/');
		return String(JSON.parse(atob(payload)).sub || '') || undefined;
	} catch {
		return undefined;
	}
}

/** Keeps a capture that couldn't be sent; false when that fails too, or nobody is signed in. */
export async function queueOfflineCapture(request: Request): Promise<boolean> {
	try {
		const { authorization = '', ...headers } = Object.fromEntries(request.headers);
		const user = userOf(authorization);
		if (!user) throw new Error('The capture names no user');
		const { mode, text, audio, ...fields } = Object.fromEntries(await request.formData());
		const capture = {
			id: crypto.randomUUID(),
			user,
			url: request.url,
			method: request.method,
			headers,
			mode: String(mode ?? ''),
			text: typeof text === 'string' ? text : null,
			audio: audio instanceof Blob ? await blobToBase64(audio) : null,
			fields: fields as Record<string, string>,
			timestamp: Date.now()
		};
		const { length } = await changeOfflineQueue((queue) => [...queue, capture]);
		console.log('[SW] Queued offline capture:', capture.mode);
		await tellControlledWindows({ type: 'CAPTURE_QUEUED', count: length });
		return true;
	} catch (error) {
		console.error('[SW] Failed to queue capture:', error);
		return false;
	}
}

let lastToken = '';

/** Sends the captures of the user whom the token names; those of others wait for their own. */
export async function syncQueuedCaptures(token = lastToken) {
	lastToken = token;
	// A lock instead of a flag: during an update two workers live side by side
	await navigator.locks.request('sync-captures', { ifAvailable: true }, async (lock) => {
		const user = userOf(token);
		if (!lock || !user) return;
		const captures = (await getOfflineQueue()).filter((capture) => capture.user === user);
		if (captures.length === 0) return;
		console.log(`[SW] Syncing ${captures.length} queued captures...`);
		const results = await Promise.allSettled(captures.map((capture) => deliver(capture, token)));
		const synced = results.filter((result) => result.status === 'fulfilled').length;
		const failed = results.length - synced;
		console.log(`[SW] Synced ${synced} captures, ${failed} failed`);
		await tellControlledWindows({ type: 'SYNC_COMPLETE', synced, failed });
	});
}

async function deliver(capture: OfflineCapture, token: string) {
	const form = new FormData();
	form.append('mode', capture.mode);
	if (capture.text) form.append('text', capture.text);
	if (capture.audio) form.append('audio', base64ToBlob(capture.audio), 'capture.webm');
	for (const [name, value] of Object.entries(capture.fields)) form.append(name, value);

	const headers = new Headers(capture.headers);
	// The new form has a boundary of its own
	headers.delete('Content-Type');
	headers.set('Authorization', `Bearer ${token}`);
	const { url, method } = capture;
	const response = await fetch(url, { method, headers, body: form });
	if (!response.ok) throw new Error(`Sync failed: ${response.status}`);
	await response.json();
	await changeOfflineQueue((queue) => queue.filter(({ id }) => id !== capture.id));
}

function blobToBase64(blob: Blob): Promise<string> {
	return new Promise((resolve, reject) => {
		const reader = new FileReader();
		reader.onload = () => resolve(reader.result as string);
		reader.onerror = () => reject(reader.error);
		reader.readAsDataURL(blob);
	});
}

function base64ToBlob(address: string): Blob {
	// Media types may hold commas, base64 never does
	const [, type, content] = address.match(/^data:(.*);base64,(.*)$/)!;
	return new Blob([Uint8Array.from(atob(content!), (char) => char.charCodeAt(0))], { type });
}
