import { expect, test } from 'vitest';
import { deferred } from '../../testing.ts';
import type { uploadNativeRecording } from './native-upload.ts';
import type { PendingUpload } from './pending-upload.ts';
import { PendingUploads } from './pending-uploads.svelte.ts';

type File = { path: string; fileName: string; sizeBytes: number };

type Upload = Parameters<typeof uploadNativeRecording>;

const MINUTE = 60_000;
const START = Date.UTC(2026, 2, 4, 12);

const fileAt = (path: string, sizeBytes = 5000): File => ({ path, fileName: path, sizeBytes });

/** A phone with recordings on it, a backend that takes what it is sent, and time that stands still. */
function phone(...files: File[]) {
	const stored = new Map<string, string>();
	const device = {
		files,
		userId: 'anna' as string | null,
		isOnline: true,
		time: START,
		running: undefined as string | undefined,
		canDelete: true,
		upload: async (_: Upload) => {}
	};
	const sent: { path: string; url: URL; userId: string | null }[] = [];
	const toasts: string[] = [];
	const around = {
		recorder: {
			getStatus: async () => ({ active: !!device.running, path: device.running }),
			listRecordings: async () => ({ recordings: device.files }),
			deleteRecording: async ({ path }: { path: string }) => {
				if (!device.canDelete) throw new Error('busy');
				device.files = device.files.filter((file) => file.path !== path);
			}
		},
		isAvailable: () => true,
		upload: async (...upload: Upload) => {
			const [{ path, uploadUrl }] = upload;
			const url = new URL(uploadUrl, 'http://localhost');
			sent.push({ path, url, userId: device.userId });
			await device.upload(upload);
			return {};
		},
		storage: {
			getJson: (key: string) => JSON.parse(stored.get(key) ?? 'null'),
			set: (key: string, value: string) => void stored.set(key, value)
		},
		toasts: { add: (text: string) => toasts.push(text), remove: () => {} },
		currentUserId: () => device.userId,
		isOnline: () => device.isOnline,
		now: () => device.time
	};
	const start = () => new PendingUploads(around);
	const entries = (): PendingUpload[] => around.storage.getJson('pendingUploads') ?? [];
	const send = async (queue: PendingUploads) => {
		await queue.scanForOrphans();
		await queue.processQueue();
	};
	return { device, queue: start(), start, send, sent, toasts, entries };
}

const queued = (path: string, userId?: string) => ({
	...fileAt(path),
	mimeType: 'audio/mp4',
	uploadUrl: `/upload?title=${path}`,
	userId
});

test('a recording that nobody sent is found, sent once, and gone from the phone', async () => {
	const recording = `recording-${START}.m4a`;
	const { queue, send, sent, toasts, device, entries } = phone(
		fileAt(recording),
		fileAt('b', 1023)
	);
	await send(queue);
	await send(queue);
	expect(sent).toHaveLength(1);
	expect(Object.fromEntries(sent[0]!.url.searchParams)).toEqual({
		filename: `${START}_${recording}`,
		title: 'Recovered Recording Mar 4, 2026',
		description: 'Automatically recovered offline recording',
		language: 'en',
		meeting_type: 'private'
	});
	expect(toasts).toEqual([
		`Uploading saved recording: ${recording}...`,
		'Saved recording uploaded successfully'
	]);
	expect([entries(), device.files.map(({ path }) => path)]).toEqual([[], ['b']]);
});

test('one that could not be deleted is not sent again, even by the next start of the app', async () => {
	const { device, queue, start, send, sent } = phone(fileAt('a'));
	device.canDelete = false;
	await send(queue);
	await send(start());
	expect([sent.length, device.files.length]).toEqual([1, 1]);
	device.canDelete = true;
	await send(start());
	expect([sent.length, device.files.length]).toEqual([1, 0]);
});

test.each([
	['recorded now', ({ device }: ReturnType<typeof phone>) => (device.running = 'a')],
	['in the hand of a page', ({ queue }) => queue.take('a')],
	['there while nobody is signed in', ({ device }) => (device.userId = null)]
])('a recording that is %s is left alone', async (_, arrange) => {
	const world = phone(fileAt('a'));
	arrange(world);
	await world.send(world.queue);
	expect([world.sent, world.entries(), world.toasts]).toEqual([[], [], []]);
});

test('nobody sends the recording of somebody else', async () => {
	const { device, queue, send, sent } = phone(fileAt('found'), fileAt('failed'));
	queue.noteOwner('found', 'anna');
	queue.enqueue(queued('failed', 'anna'));
	device.userId = 'bo';
	await send(queue);
	expect(sent).toEqual([]);
	device.userId = 'anna';
	await send(queue);
	expect(sent.map(({ path, userId }) => [path, userId])).toEqual([
		['failed', 'anna'],
		['found', 'anna']
	]);
});

test('an upload that ends with the sign-in counts for nothing', async () => {
	const { device, queue, toasts, entries, sent } = phone();
	queue.enqueue(queued('a', 'anna'));
	queue.enqueue(queued('b', 'anna'));
	device.upload = async () => {
		device.userId = null;
		throw new Error('The upload ended with your sign-in.');
	};
	await queue.processQueue();
	expect(entries().map(({ attemptCount }) => attemptCount)).toEqual([0, 0]);
	expect([sent.length, toasts]).toEqual([1, ['Uploading saved recording: a...']]);
});

test('each failure that got no further makes the next wait longer', async () => {
	const { device, queue, toasts, sent, entries } = phone();
	queue.enqueue(queued('a'));
	device.upload = async () => {
		throw new Error('Unexpected HTTP status: 500');
	};
	const waits: number[] = [];
	for (let tries = 1; tries <= 8; tries++) {
		let wait = 0;
		for (await queue.processQueue(); sent.length < tries; await queue.processQueue()) {
			device.time += MINUTE / 2;
			wait += 0.5;
		}
		waits.push(wait);
	}
	expect(waits).toEqual([0, 0, 1, 2, 4, 8, 15, 15]);
	expect(toasts.at(-1)).toBe('Upload failed for a. Will retry later.');
	// The device's clock was set back
	device.time = START - 24 * 60 * MINUTE;
	await queue.processQueue();
	expect(sent).toHaveLength(9);

	device.upload = async ([, { onProgress }]) => {
		onProgress?.({ uploadedBytes: 100, percentage: 2, currentChunk: 0, totalChunks: 1 });
		throw new Error('Unexpected HTTP status: 500');
	};
	device.time += 15 * MINUTE;
	await queue.processQueue();
	expect(entries()[0]!.attemptCount).toBe(1);
});

test('the next start goes on where a try ended', async () => {
	const { device, queue, start } = phone();
	queue.enqueue(queued('a'));
	const begun: unknown[] = [];
	device.upload = async ([{ uploadedBytes, partBytes }, { onProgress }]) => {
		begun.push([uploadedBytes, partBytes]);
		const progress = { percentage: 0, currentChunk: 0, totalChunks: 1, partBytes: 512 };
		onProgress?.({ ...progress, uploadedBytes: (uploadedBytes ?? 0) + 2500 });
		throw new Error('Unexpected HTTP status: 500');
	};
	await queue.processQueue();
	await start().processQueue();
	// All bytes were sent, but no answer named the meeting
	device.time += MINUTE;
	await start().processQueue();
	expect(begun).toEqual([
		[undefined, undefined],
		[2500, 512],
		[2500, 512]
	]);
});

test('without a network nothing is tried, so that nothing has to wait once it is back', async () => {
	const { device, queue, sent, entries } = phone();
	queue.enqueue(queued('a'));
	device.isOnline = false;
	await queue.processQueue();
	expect([sent, entries()[0]!.attemptCount]).toEqual([[], 0]);
});

test('a recording that has gone from the phone leaves the queue without a word', async () => {
	const { device, queue, toasts, entries } = phone();
	queue.enqueue(queued('a'));
	device.upload = async () => {
		throw new Error('File a does not exist');
	};
	await queue.processQueue();
	expect([entries(), toasts.length]).toEqual([[], 1]);
});

test('two calls at once make one run, and a page can take nothing out of its hand', async () => {
	const { device, queue, sent } = phone();
	queue.enqueue(queued('a'));
	queue.enqueue({ ...queued('a'), uploadUrl: '/another' });
	const arrival = deferred<void>();
	device.upload = () => arrival.promise;
	const runs = [queue.processQueue(), queue.processQueue()];
	await expect.poll(() => queue.sending).toBe('a');
	expect(queue.take('a')).toBeUndefined();
	arrival.resolve();
	await Promise.all(runs);
	expect(sent.map(({ url }) => url.search)).toEqual(['?title=a']);
	expect(queue.sending).toBeUndefined();
});
