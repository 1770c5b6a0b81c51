import { expect, test, vi } from 'vitest';
import { isReloadHeld } from '#lib/busy.ts';
import { CapturesInHand } from './captures-in-hand.ts';
import { createCaptureOutbox, type CaptureOutcome } from './outbox.ts';
import {
	memoryOutboxStore,
	resilientOutboxStore,
	type CaptureOutboxEntry,
	type OutboxStore
} from './storage.ts';

type Request = { path: string; body: unknown };
type Answer = Response | Error;
type Route = Answer | Answer[] | ((request: Request) => Answer | Promise<Answer>);

const RECEIPTS = '/api/v1/capture/receipts';
const OLDER = '/api/v1/capture';
const BACKUP = '/api/v1/capture/backup/b1';
const REPORT = '/api/v1/capture/outbox-report';

const offline = new Error('Failed to fetch');
const json = (body: unknown, status = 200) => Response.json(body, { status });
const text = (body: string, status: number) => new Response(body, { status });
const receipt = (status = 'processing') => json({ backup_id: 'b1', status }, 202);
const backup = (status: string, ids: string[] | null = null) =>
	json({ status, result_atom_ids: ids && JSON.stringify(ids) });

/** An outbox whose time passes only while it waits; a list of answers ends by repeating its last. */
function world(
	routes: Record<string, Route>,
	store: OutboxStore = memoryOutboxStore(),
	inHand = new CapturesInHand()
) {
	const requests: Request[] = [];
	const waits: number[] = [];
	const device = { userId: '1', time: Date.UTC(2026, 0, 1) };

	async function fetch(path: string, options?: RequestInit): Promise<Response> {
		const request = { path, body: options?.body };
		requests.push(request);
		const route = routes[path] ?? text('', 404);
		let answer = typeof route === 'function' ? await route(request) : route;
		if (Array.isArray(answer)) answer = answer.length > 1 ? answer.shift()! : answer[0]!;
		if (answer instanceof Error) throw answer;
		return answer.clone();
	}

	const outbox = createCaptureOutbox({
		store,
		fetch,
		currentUserId: () => device.userId,
		inHand,
		now: () => device.time,
		sleep: async (ms) => {
			waits.push(ms);
			device.time += ms;
		}
	});
	const sentTo = (path: string) => requests.filter((request) => request.path === path);
	return { outbox, store, device, waits, requests, sentTo };
}

const waiting = (id: string, more: Partial<CaptureOutboxEntry> = {}): CaptureOutboxEntry => ({
	clientCaptureId: id,
	userId: '1',
	mode: 'text',
	text: id,
	audio: null,
	language: null,
	createdAt: `2026-01-01T00:00:0${id.length}.000Z`,
	attempts: 0,
	lastError: null,
	...more
});

async function storeWith(...entries: CaptureOutboxEntry[]) {
	const store = memoryOutboxStore();
	for (const entry of entries) await store.put(entry);
	return store;
}

/** Between two tabs */
function fakeLocks() {
	const held = new Set<string>();
	const request = async (name: string, _: LockOptions, work: LockGrantedCallback<unknown>) => {
		if (held.has(name)) return work(null);
		held.add(name);
		await work({ name, mode: 'exclusive' });
		held.delete(name);
	};
	return { request } as unknown as LockManager;
}

const idsIn = async (store: OutboxStore) =>
	(await store.list()).map((entry) => entry.clientCaptureId);
const sentIds = (requests: Request[]) =>
	requests.map(({ body }) => (body as FormData).get('client_capture_id'));
const kinds = (outcomes: CaptureOutcome[]) => outcomes.map((outcome) => outcome.kind);

const WILL_RETRY = 'Upload failed; will retry';
const refused = (status: number, error: string) => ({ kind: 'refused', status, error });
const saved = { kind: 'saved-on-device' };
const stored = (detail: string) => ({ kind: 'stored', backupId: 'b1', detail });
const processed = (...ids: string[]) => ({
	kind: 'processed',
	backupId: 'b1',
	atoms: ids.map((id) => ({ id }))
});
const gone = undefined;
const kept = (attempts: number, lastError: string | null) => ({ attempts, lastError });

test('nobody waits through five tries for a backend that says nothing', async () => {
	const timeout = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(AbortSignal.abort());
	const { outbox, sentTo } = world({ [RECEIPTS]: offline });
	expect(await outbox.submit({ mode: 'text', text: 'a' })).toMatchObject(saved);
	expect(sentTo(RECEIPTS)).toHaveLength(1);
	// The time that a recording takes to get there is no silence
	await outbox.submit({ mode: 'voice', audio: new Blob(['la'.repeat(500_000)]) });
	expect(timeout.mock.calls).toEqual([[30_000], [130_000]]);
	timeout.mockRestore();
});

test.each<[string, Answer | Answer[], object, object | undefined]>([
	['202', receipt(), processed('a'), gone],
	['202 after two failures', [offline, text('', 503), receipt()], processed('a'), gone],
	['202 that is not JSON', text('<p>', 202), saved, kept(1, null)],
	['202 that names no backup', json(null, 202), saved, kept(1, null)],
	['200, which is no receipt', json({ backup_id: 'b1' }), saved, kept(5, WILL_RETRY)],
	['500', text('', 500), saved, kept(5, WILL_RETRY)],
	['429', text('', 429), saved, kept(5, WILL_RETRY)],
	['none', offline, saved, kept(5, WILL_RETRY)],
	['400', json({ detail: ['?'] }, 400), refused(400, 'HTTP 400'), kept(1, 'HTTP 400')],
	['401', json({ detail: 'Who?' }, 401), refused(401, 'Who?'), kept(1, 'Who?')],
	['403', json({ detail: 'No' }, 403), refused(403, 'No'), kept(1, 'No')],
	['409', json({ detail: 'Busy' }, 409), refused(409, 'Busy'), kept(1, 'Busy')],
	['413', text('<p>', 413), refused(413, 'HTTP 413'), kept(1, 'HTTP 413')],
	['422', json({ detail: 'Bad' }, 422), refused(422, 'Bad'), kept(1, 'Bad')]
])('answer to a capture: %s', async (_, answer, outcome, entry) => {
	const { outbox, store } = world({
		[RECEIPTS]: answer,
		[BACKUP]: backup('processed', ['a']),
		'/api/v1/atoms/a': json({ id: 'a' })
	});
	expect(await outbox.submit({ mode: 'text', text: 'Call Ada' })).toMatchObject(outcome);
	expect((await store.list())[0]).toEqual(entry && expect.objectContaining(entry));
});

test.each<[string, Answer, object, object | undefined]>([
	['atoms', json({ atoms: [{ id: 'a' }] }), { ...processed('a'), backupId: null }, gone],
	['no atoms', json({ atoms: [] }), { ...processed(), backupId: null }, gone],
	['queued by the service worker', json({ queued: true }, 202), saved, gone],
	['neither', text('', 200), saved, kept(1, null)],
	['429', text('', 429), saved, kept(1, null)],
	['503', text('', 503), saved, kept(1, null)],
	['none', offline, saved, kept(1, null)],
	['413', json({ detail: 'Long' }, 413), refused(413, 'Long'), kept(1, 'Long')]
])('answer of a backend without receipts: %s', async (_, answer, outcome, entry) => {
	const { outbox, store, sentTo } = world({
		[RECEIPTS]: [text('', 404), text('', 405)],
		[OLDER]: answer
	});
	expect(await outbox.submit({ mode: 'text', text: 'Call Ada' })).toMatchObject(outcome);
	expect((await store.list())[0]).toEqual(entry && expect.objectContaining(entry));

	await outbox.flush();
	expect(sentTo(OLDER)).toHaveLength(entry && outcome === saved ? 2 : 1);
});

const NO_ATOMS = 'processed, but its atoms could not be loaded';

test.each<[string, Answer | Answer[], object, number]>([
	['done at once', backup('processed', ['a', 'lost', 'c']), processed('a', 'c'), 1],
	['done later', [text('', 500), backup('recovered', ['c', 'a'])], processed('c', 'a'), 2],
	['done without atoms', backup('processed'), stored(NO_ATOMS), 1],
	['done, atoms not found', backup('processed', ['lost']), stored(NO_ATOMS), 1],
	['failed', backup('failed'), stored('processing failed'), 1],
	['given up', backup('max_retries_exceeded'), stored('processing max_retries_exceeded'), 1],
	['never done', backup('thinking'), stored('still processing'), 31],
	['out of reach', offline, stored('Failed to fetch'), 1],
	['an error without words', new Error(), stored('status check failed'), 1]
])('processing: %s', async (_, answer, outcome, checks) => {
	const { outbox, store, sentTo, waits } = world({
		[RECEIPTS]: receipt(),
		[BACKUP]: answer,
		'/api/v1/atoms/a': json({ id: 'a' }),
		'/api/v1/atoms/c': json({ id: 'c' })
	});
	expect(await outbox.submit({ mode: 'text', text: 'Call Ada' })).toEqual(outcome);
	expect(sentTo(BACKUP)).toHaveLength(checks);
	expect(waits).toEqual(Array(checks - 1).fill(1000));
	expect(await store.list()).toEqual([]);
});

test('a receipt that says "processed" still needs one request for the atoms', async () => {
	const { outbox, sentTo, waits } = world({
		[RECEIPTS]: receipt('processed'),
		[BACKUP]: backup('processed', ['a']),
		'/api/v1/atoms/a': json({ id: 'a' })
	});
	expect(await outbox.submit({ mode: 'text', text: 'Call Ada' })).toEqual(processed('a'));
	expect([sentTo(BACKUP).length, waits]).toEqual([1, []]);
});

test('a failing backend gets five tries, further and further apart, and again at the next flush', async () => {
	const { outbox, store, waits, sentTo } = world({ [RECEIPTS]: offline });
	await outbox.submit({ mode: 'text', text: 'Call Ada' });
	expect(waits).toEqual([1000, 2000, 4000, 8000]);
	await outbox.flush();
	expect((await store.list())[0]).toMatchObject({ attempts: 10 });
	expect(new Set(sentIds(sentTo(RECEIPTS))).size).toBe(1);
});

test('a recording is on the device before the first byte leaves it', async () => {
	const audio = new Blob(['la la'], { type: 'audio/mp4' });
	const store = memoryOutboxStore();
	let onDevice: CaptureOutboxEntry[] = [];
	const { outbox, sentTo } = world(
		{
			[RECEIPTS]: async () => {
				onDevice = await store.list();
				return receipt();
			},
			[BACKUP]: backup('failed')
		},
		store
	);
	await outbox.submit({ mode: 'voice', audio, language: 'de' });
	const id = onDevice[0]!.clientCaptureId;
	expect(onDevice).toMatchObject([{ userId: '1', mode: 'voice', audio, attempts: 1 }]);
	const form = [...(sentTo(RECEIPTS)[0]!.body as FormData)];
	expect(form.map(([name]) => name)).toEqual(['mode', 'client_capture_id', 'audio', 'language']);
	expect(form[1]![1]).toBe(id);
});

test('a flush goes on behind a capture that fails, and always reports', async () => {
	const store = await storeWith(waiting('aaa'), waiting('a'), waiting('aa'));
	const answers: Record<string, Response> = {
		a: text('<p>', 202),
		aa: json({ detail: 'Who?' }, 401),
		aaa: receipt()
	};
	const { outbox, sentTo } = world(
		{
			[RECEIPTS]: ({ body }) => answers[String((body as FormData).get('client_capture_id'))]!,
			[BACKUP]: backup('failed'),
			[REPORT]: json({ delivered_ids: ['a', 'unknown'] })
		},
		store
	);
	expect(kinds(await outbox.flush())).toEqual(['saved-on-device', 'refused', 'stored']);
	expect(sentIds(sentTo(RECEIPTS))).toEqual(['a', 'aa', 'aaa']);
	expect(JSON.parse(sentTo(REPORT)[0]!.body as string)).toEqual({
		entries: [
			{ client_capture_id: 'a', created_at: '2026-01-01T00:00:01.000Z', attempts: 1 },
			{ client_capture_id: 'aa', created_at: '2026-01-01T00:00:02.000Z', attempts: 1 }
		]
	});
	expect(await idsIn(store)).toEqual(['aa']);
});

test.each<[string, Answer]>([
	['refused', text('', 500)],
	['unreadable', text('<p>', 200)],
	['without ids', json({ delivered_ids: null })],
	['out of reach', offline]
])('a report drops nothing when its answer is %s', async (_, answer) => {
	const { outbox, store } = world({ [REPORT]: answer }, await storeWith(waiting('a')));
	expect(await outbox.report()).toBe(0);
	expect(await idsIn(store)).toEqual(['a']);
});

test('an empty outbox asks nothing of the backend', async () => {
	const { outbox, requests } = world({});
	expect(await outbox.flush()).toEqual([]);
	expect(requests).toEqual([]);
});

test('a flush leaves a capture alone until its outcome is known', async () => {
	const flushed: CaptureOutcome[][] = [];
	const { outbox, sentTo } = world({
		[RECEIPTS]: async () => {
			flushed.push(await outbox.flush());
			return receipt();
		},
		[BACKUP]: async () => {
			flushed.push(await outbox.flush());
			return backup('failed');
		}
	});
	const submitted = outbox.submit({ mode: 'text', text: 'Call Ada' });
	flushed.push(await outbox.flush());
	await submitted;
	expect(flushed).toEqual([[], [], []]);
	expect(sentTo(RECEIPTS)).toHaveLength(1);
	expect(sentTo(REPORT)).toHaveLength(0);
});

test('captures reach only the account of the user who made them', async () => {
	const store = await storeWith(
		waiting('a'),
		waiting('aa', { userId: '2' }),
		// Both as older versions stored them
		waiting('aaa', { userId: 2 }),
		waiting('aaaa', { userId: undefined })
	);
	const { outbox, device, sentTo } = world({ [RECEIPTS]: text('', 401) }, store);
	device.userId = '2';
	await outbox.flush();
	expect(sentIds(sentTo(RECEIPTS))).toEqual(['aa', 'aaa', 'aaaa']);
	expect(sentTo(REPORT)[0]!.body).not.toContain('"a"');
	// Nobody's became the second user's when it was sent in their name
	device.userId = '3';
	await outbox.flush();
	expect(sentTo(RECEIPTS)).toHaveLength(3);
});

test('a retry stops when another user signs in meanwhile', async () => {
	const { outbox, device, store, sentTo } = world({
		[RECEIPTS]: () => {
			device.userId = '2';
			return offline;
		}
	});
	expect(await outbox.submit({ mode: 'text', text: 'Call Ada' })).toMatchObject(saved);
	expect(sentTo(RECEIPTS)).toHaveLength(1);
	expect(await store.list()).toMatchObject([{ userId: '1' }]);
});

test('nothing is sent when another user signs in at the last moment', async () => {
	const store = await storeWith(waiting('a'));
	const { outbox, device, requests } = world(
		{},
		{
			...store,
			async put(entry) {
				await store.put(entry);
				device.userId = '2';
			}
		}
	);
	await outbox.flush();
	expect(requests).toEqual([]);
	expect(await idsIn(store)).toEqual(['a']);
});

test('a capture leaves the device while the one before is still being processed', async () => {
	const store = await storeWith(waiting('a'), waiting('aa'));
	const { outbox, sentTo } = world(
		{ [RECEIPTS]: receipt(), [BACKUP]: () => new Promise<Response>(() => {}) },
		store
	);
	void outbox.flush();
	await vi.waitFor(async () => expect(await idsIn(store)).toEqual([]));
	expect(sentIds(sentTo(RECEIPTS))).toEqual(['a', 'aa']);
});

/** Keeps captures as the backend does: a client id that it knows creates nothing new. */
function keeper() {
	const captures = new Set<string>();
	const receive = ({ body }: Request) => {
		captures.add(String((body as FormData).get('client_capture_id')));
		return receipt();
	};
	return { captures, receive };
}

test('a reload before the receipt arrives sends the capture again under the same id', async () => {
	const { captures, receive } = keeper();
	const before = world({
		[RECEIPTS]: (request) => {
			receive(request);
			return new Promise<Response>(() => {});
		}
	});
	void before.outbox.submit({ mode: 'text', text: 'Call Ada' });
	await vi.waitFor(() => expect(captures.size).toBe(1));

	const after = world({ [RECEIPTS]: receive, [BACKUP]: backup('failed') }, before.store);
	expect(kinds(await after.outbox.flush())).toEqual(['stored']);
	expect(captures.size).toBe(1);
	expect(await after.store.list()).toEqual([]);
});

test('two tabs that flush together deliver each capture once', async () => {
	const { captures, receive } = keeper();
	const store = await storeWith(waiting('a'), waiting('aa'));
	const routes = { [RECEIPTS]: receive, [BACKUP]: backup('failed') };
	await Promise.all([world(routes, store).outbox.flush(), world(routes, store).outbox.flush()]);
	expect([...captures]).toEqual(['a', 'aa']);
	expect(await store.list()).toEqual([]);
});

test('a backend that knows no client ids gets a capture from one tab only', async () => {
	const store = await storeWith(waiting('a'));
	const locks = fakeLocks();
	const tab = () => world({ [OLDER]: json({ atoms: [] }) }, store, new CapturesInHand(locks));
	const tabs = [tab(), tab()];
	await Promise.all(tabs.map(({ outbox }) => outbox.flush()));
	expect(tabs.flatMap(({ sentTo }) => sentTo(OLDER))).toHaveLength(1);
});

const draft = (id: string, text = id) => ({ clientCaptureId: id, userId: '1', text });

test('a thought goes from form to form until it is sent, and only then over the network', async () => {
	const store = memoryOutboxStore();
	const locks = fakeLocks();
	const tab = () => world({ [RECEIPTS]: receipt() }, store, new CapturesInHand(locks)).outbox;
	const [here, there] = [tab(), tab()];
	await here.keepDraft(draft('a', 'Feed the ow'));
	await here.keepDraft(draft('a', 'Feed the owl'));
	await there.keepDraft(draft('aa', 'Call Ada'));
	expect([await here.takeDraft(), await there.takeDraft()]).toEqual([undefined, undefined]);
	expect(await here.flush()).toEqual([]);

	here.letGo('a');
	await vi.waitFor(async () =>
		expect(await there.takeDraft()).toMatchObject({ clientCaptureId: 'a', text: 'Feed the owl' })
	);
	await there.submit({ mode: 'text', text: 'Feed the owl', clientCaptureId: 'a' });
	await there.keepDraft(draft('aa', ' '));
	expect(await idsIn(store)).toEqual([]);
});

test('another person never sees a draft', async () => {
	const { outbox, device } = world({});
	await outbox.keepDraft(draft('a'));
	outbox.letGo('a');
	device.userId = '2';
	expect(await outbox.takeDraft()).toBeUndefined();
	device.userId = '1';
	expect(await outbox.takeDraft()).toMatchObject({ text: 'a' });
});

test('refused words wait to be corrected, a refused recording and a lost sign-in are tried again', async () => {
	const answers: Record<string, number> = { words: 422, recording: 413, late: 401 };
	const audio = new Blob(['la la']);
	const { outbox, sentTo } = world(
		{
			[RECEIPTS]: ({ body }) =>
				text('', answers[String((body as FormData).get('client_capture_id'))]!)
		},
		await storeWith(
			waiting('words'),
			waiting('recording', { mode: 'voice', text: null, audio }),
			waiting('late')
		)
	);
	await outbox.flush();
	await outbox.flush();
	expect(sentIds(sentTo(RECEIPTS)).sort()).toEqual([
		'late',
		'late',
		'recording',
		'recording',
		'words'
	]);
	expect(await outbox.takeDraft()).toMatchObject({ text: 'words', lastError: 'HTTP 422' });
	expect(await outbox.pendingCount()).toBe(2);
});

test('a tab stops trying once another has delivered the capture', async () => {
	const store = await storeWith(waiting('a'));
	const other = world({ [RECEIPTS]: receipt(), [BACKUP]: backup('failed') }, store);
	const { outbox, sentTo, device } = world(
		{ [RECEIPTS]: offline },
		{
			...store,
			async get(id) {
				if (device.time > Date.UTC(2026, 0, 1)) await other.outbox.flush();
				return store.get(id);
			}
		}
	);
	await outbox.flush();
	expect(sentTo(RECEIPTS)).toHaveLength(1);
	expect(await store.list()).toEqual([]);
});

test('a capture that the device can’t take is delivered from memory', async () => {
	const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
	const broken = async () => Promise.reject(new Error('InvalidStateError'));
	const device = { put: broken, get: broken, delete: broken, list: broken };
	const routes = { [RECEIPTS]: [...Array(5).fill(offline), receipt()], [BACKUP]: backup('failed') };
	const { outbox, store } = world(routes, resilientOutboxStore(device));
	expect(await outbox.submit({ mode: 'text', text: 'Call Ada' })).toMatchObject({
		kind: 'kept-in-page'
	});
	expect(kinds(await outbox.flush())).toEqual(['stored']);
	expect(await store.list()).toEqual([]);
	expect(warn).toHaveBeenCalledOnce();
	warn.mockRestore();
});

test('on a full device only what doesn’t fit is kept in memory, until there is room', async () => {
	const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
	const device = await storeWith(waiting('a'));
	let full = true;
	const store = resilientOutboxStore({
		...device,
		async put(entry) {
			if (full && entry.audio) throw new DOMException('Full', 'QuotaExceededError');
			return device.put(entry);
		}
	});
	const recording = waiting('aa', { audio: new Blob(['la la']) });
	await store.put(recording);
	await store.put(waiting('aaa'));
	expect(await idsIn(store)).toEqual(['a', 'aa', 'aaa']);
	expect(await idsIn(device)).toEqual(['a', 'aaa']);
	const { outbox } = world({ [RECEIPTS]: offline }, store);
	expect(kinds(await outbox.flush())).toEqual([
		'saved-on-device',
		'kept-in-page',
		'saved-on-device'
	]);
	expect(isReloadHeld()).toBe(true);

	full = false;
	await store.put({ ...recording, attempts: 1 });
	expect(isReloadHeld()).toBe(false);
	expect(await idsIn(device)).toEqual(['a', 'aa', 'aaa']);
	expect(await store.get('aa')).toMatchObject({ attempts: 1 });
	warn.mockRestore();
});
