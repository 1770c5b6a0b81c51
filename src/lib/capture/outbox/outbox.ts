import { apiUrl } from '#lib/api/addresses.ts';
import { fetchWithAuth } from '#lib/api/fetch-with-auth.ts';
import { path } from '#lib/api/path.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { Atom } from '../atoms/atom.ts';
import type {
	CaptureAnswer,
	CaptureBackupStatus,
	CaptureMode,
	CaptureReceipt,
	OutboxReport,
	OutboxReportAnswer
} from '../capture.ts';
import {
	idbOutboxStore,
	memoryOutboxStore,
	resilientOutboxStore,
	type CaptureOutboxEntry,
	type OutboxStore
} from './storage.ts';

export type CaptureInput = {
	mode: CaptureMode;
	text?: string;
	audio?: Blob;
	language?: string;
	/** Whose it is, when that person may have gone since; otherwise the current user's */
	userId?: number;
	/** Of an earlier try that was refused, so that the backend can't end up with both */
	clientCaptureId?: string;
};

export type CaptureOutcome =
	| { kind: 'processed'; atoms: Atom[]; backupId: string | null }
	/** The backend has the capture, and will finish it on its own if it can */
	| { kind: 'stored'; backupId: string; detail: string }
	/** Not delivered now; the next flush tries again */
	| { kind: 'saved-on-device'; clientCaptureId: string }
	/** The backend said no; the capture stays on the device all the same */
	| { kind: 'refused'; clientCaptureId: string; status: number; error: string };

type Surroundings = {
	store: OutboxStore;
	fetch: (path: string, options?: RequestInit) => Promise<Response>;
	currentUserId: () => number | undefined;
	/** Does the work, unless another tab has the same capture in hand */
	exclusively?: <T>(id: string, work: () => Promise<T>) => Promise<T | null>;
	now?: () => number;
	sleep?: (ms: number) => Promise<void>;
};

const MAX_TRIES = 5;
const FIRST_RETRY_MS = 1000;
const POLL_INTERVAL_MS = 1000;
const POLL_TIMEOUT_MS = 30_000;
/** How long a backend may say nothing to a capture; a recording first has to get there */
const SILENCE_MS = { text: 30_000, voice: 300_000 };

const NO_ANSWER = 0;
const NO_SUCH_ENDPOINT = [404, 405];
const REFUSALS = [400, 401, 403, 409, 413, 422];

const DONE = ['processed', 'recovered'];
const GIVEN_UP = ['failed', 'max_retries_exceeded'];

/**
 * Takes captures from the user to the backend. Each is stored on the device before it is sent, and
 * leaves the device only when the backend has it. The backend knows a capture by its client id, so
 * sending one again, after a reload or from a second tab, creates nothing new.
 */
export function createCaptureOutbox({
	store,
	fetch,
	currentUserId,
	exclusively = (_, work) => work(),
	now = Date.now,
	sleep = (ms) => new Promise((resolve) => setTimeout(resolve, ms))
}: Surroundings) {
	const inFlight = new Set<string>();

	/** Stores a new capture, delivers it and waits a while for its atoms. */
	async function submit(input: CaptureInput): Promise<CaptureOutcome> {
		const id = input.clientCaptureId ?? crypto.randomUUID();
		// Before it is stored, or a flush at the same moment would send it too
		inFlight.add(id);
		await store.put({
			clientCaptureId: id,
			userId: input.userId ?? currentUserId(),
			mode: input.mode,
			text: input.text ?? null,
			audio: input.audio ?? null,
			language: input.language ?? null,
			createdAt: new Date(now()).toISOString(),
			attempts: 0,
			lastError: null
		});
		return settle(id);
	}

	/** Delivers the captures that wait on the device, oldest first. */
	async function flush(): Promise<CaptureOutcome[]> {
		const outcomes: Promise<CaptureOutcome>[] = [];
		for (const entry of await store.list()) {
			if (!isWaiting(entry)) continue;
			// The next one waits until this one has arrived, but not until its atoms are there
			await new Promise<void>((next) => {
				outcomes.push(settle(entry.clientCaptureId, next).finally(next));
			});
		}
		await report();
		return Promise.all(outcomes);
	}

	/** Drops the captures that the backend has although its receipt got lost; answers how many. */
	async function report(): Promise<number> {
		const waiting = (await store.list()).filter(isWaiting);
		if (waiting.length === 0) return 0;
		const delivered = await askWhichArrived(waiting).catch((): string[] => []);
		let dropped = 0;
		for (const entry of waiting) {
			if (!delivered.includes(entry.clientCaptureId) || !isWaiting(entry)) continue;
			await store.delete(entry.clientCaptureId);
			dropped++;
		}
		return dropped;
	}

	const isOwn = ({ userId }: CaptureOutboxEntry) =>
		userId === undefined || userId === currentUserId();

	const isWaiting = (entry: CaptureOutboxEntry) =>
		isOwn(entry) && !inFlight.has(entry.clientCaptureId);

	async function settle(id: string, onarrived?: () => void): Promise<CaptureOutcome> {
		inFlight.add(id);
		try {
			return (await exclusively(id, () => deliver(id, onarrived))) ?? savedOnDevice(id);
		} catch {
			return savedOnDevice(id);
		} finally {
			inFlight.delete(id);
		}
	}

	async function deliver(id: string, onarrived?: () => void): Promise<CaptureOutcome> {
		for (let tries = 0; tries < MAX_TRIES; tries++) {
			if (tries > 0) await sleep(FIRST_RETRY_MS * 2 ** (tries - 1));

			// During a wait another tab may have sent it, or another user signed in
			const stored = await store.get(id);
			if (!stored || !isOwn(stored)) break;
			const entry = {
				...stored,
				// Once it may have reached an account it must not reach a second one
				userId: stored.userId ?? currentUserId(),
				attempts: stored.attempts + 1
			};
			await store.put(entry);

			const limit = AbortSignal.timeout(SILENCE_MS[entry.mode]);
			const answer = await post('/api/v1/capture/receipts', entry, id, limit);
			if (answer.status === 202) {
				const receipt = await readReceipt(answer);
				await store.delete(id);
				onarrived?.();
				return followProcessing(receipt);
			}
			if (NO_SUCH_ENDPOINT.includes(answer.status)) return deliverToOlderEndpoint(entry);
			if (REFUSALS.includes(answer.status)) {
				const error = refusalReason(answer.status, await readBody(answer));
				await store.put({ ...entry, lastError: error });
				return { kind: 'refused', clientCaptureId: id, status: answer.status, error };
			}
			await store.put({ ...entry, lastError: 'Upload failed; will retry' });
			if (limit.aborted) break;
		}
		return savedOnDevice(id);
	}

	async function deliverToOlderEndpoint(entry: CaptureOutboxEntry): Promise<CaptureOutcome> {
		const id = entry.clientCaptureId;
		const answer = await post('/api/v1/capture', entry);
		const { ok, status } = answer;
		const body = await readBody<CaptureAnswer>(answer);
		if (ok && Array.isArray(body.atoms)) {
			await store.delete(id);
			return { kind: 'processed', atoms: body.atoms, backupId: null };
		}
		// The service worker has put it into its own queue
		if (status === 202 && body.queued === true) await store.delete(id);
		if (ok || status === NO_ANSWER || status === 429 || status >= 500) return savedOnDevice(id);
		return { kind: 'refused', clientCaptureId: id, status, error: refusalReason(status, body) };
	}

	async function followProcessing(receipt: CaptureReceipt): Promise<CaptureOutcome> {
		const backupId = receipt.backup_id;
		const stored = (detail: string): CaptureOutcome => ({ kind: 'stored', backupId, detail });
		try {
			const deadline = now() + POLL_TIMEOUT_MS;
			let backup: CaptureBackupStatus = { status: receipt.status, result_atom_ids: null };
			while (true) {
				const answer = await fetch(path`/api/v1/capture/backup/${backupId}`);
				if (answer.ok) backup = await answer.json();
				if (DONE.includes(backup.status)) break;
				if (GIVEN_UP.includes(backup.status)) return stored(`processing ${backup.status}`);
				if (now() >= deadline) return stored('still processing');
				await sleep(POLL_INTERVAL_MS);
			}
			const atoms = await loadAtoms(JSON.parse(backup.result_atom_ids || '[]'));
			if (atoms.length === 0) return stored('processed, but its atoms could not be loaded');
			return { kind: 'processed', atoms, backupId };
		} catch (error) {
			return stored((error instanceof Error && error.message) || 'status check failed');
		}
	}

	async function loadAtoms(ids: string[]): Promise<Atom[]> {
		const answers = await Promise.all(ids.map((id) => fetch(path`/api/v1/atoms/${id}`)));
		return Promise.all(answers.filter((answer) => answer.ok).map((answer) => answer.json()));
	}

	async function askWhichArrived(entries: CaptureOutboxEntry[]): Promise<string[]> {
		const body: OutboxReport = {
			entries: entries.map(({ clientCaptureId, createdAt, attempts }) => ({
				client_capture_id: clientCaptureId,
				created_at: createdAt,
				attempts
			}))
		};
		const answer = await fetch('/api/v1/capture/outbox-report', {
			method: 'POST',
			headers: { 'Content-Type': 'application/json' },
			body: JSON.stringify(body)
		});
		if (!answer.ok) return [];
		const { delivered_ids }: OutboxReportAnswer = await answer.json();
		return delivered_ids ?? [];
	}

	/** A backend out of reach gives an answer too, with the status `NO_ANSWER`. */
	async function post(
		address: string,
		entry: CaptureOutboxEntry,
		id?: string,
		signal?: AbortSignal
	): Promise<Response> {
		// Another user may have signed in since the entry was read
		if (!isOwn(entry)) return Response.error();
		return fetch(address, { method: 'POST', body: captureForm(entry, id), signal }).catch(() =>
			Response.error()
		);
	}

	return { submit, flush, report, pendingCount: async () => (await store.list()).length };
}

const savedOnDevice = (clientCaptureId: string): CaptureOutcome => ({
	kind: 'saved-on-device',
	clientCaptureId
});

function captureForm(entry: CaptureOutboxEntry, clientCaptureId?: string): FormData {
	const form = new FormData();
	form.append('mode', entry.mode);
	if (clientCaptureId) form.append('client_capture_id', clientCaptureId);
	if (entry.mode === 'voice' && entry.audio) form.append('audio', entry.audio, 'capture.webm');
	if (entry.mode === 'text' && entry.text !== null) form.append('text', entry.text);
	if (entry.language) form.append('language', entry.language);
	return form;
}

async function readReceipt(answer: Response): Promise<CaptureReceipt> {
	const receipt: CaptureReceipt | null = await answer.json();
	if (!receipt?.backup_id) throw new Error('The receipt names no backup');
	return receipt;
}

type Refusal = { detail?: unknown };

async function readBody<Body extends object>(answer: Response): Promise<Body & Refusal> {
	return (await answer.json().catch(() => null)) ?? {};
}

const refusalReason = (status: number, { detail }: Refusal): string =>
	typeof detail === 'string' ? detail : `HTTP ${status}`;

function hasDatabase(): boolean {
	try {
		return !!globalThis.indexedDB;
	} catch {
		// Some browsers forbid the very question
		return false;
	}
}

export const captureOutbox = createCaptureOutbox({
	store: hasDatabase() ? resilientOutboxStore(idbOutboxStore()) : memoryOutboxStore(),
	fetch: (address, options) => fetchWithAuth(apiUrl(address), options),
	currentUserId: () => authStore.user?.id,
	exclusively: (id, work) =>
		navigator.locks
			? navigator.locks.request(`capture ${id}`, { ifAvailable: true }, (lock) => lock && work())
			: work()
});
