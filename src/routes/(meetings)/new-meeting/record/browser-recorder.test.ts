import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isReloadHeld } from '#lib/busy.ts';
import { deferred, json, tokenFor } from '#lib/testing.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
const { authStore } = await import('#lib/auth/auth-state.svelte.ts');
const { BrowserRecorder } = await import('./browser-recorder.svelte.ts');
const { BrowserTake } = await import('./browser-take.ts');

const live = new Set<object>();
const opened: string[] = [];
let permission: Promise<void>;
let recorded: FakeMediaRecorder | undefined;

class FakeMediaRecorder {
	state = 'inactive';
	mimeType = 'video/webm;codecs=vp9';
	ondataavailable?: (event: { data: Blob }) => void;
	onstop?: () => void;
	start() {
		this.state = 'recording';
		// eslint-disable-next-line @typescript-eslint/no-this-alias
		recorded = this;
	}
	stop() {
		this.state = 'inactive';
		this.ondataavailable?.({ data: new Blob(['picture']) });
		this.onstop?.();
	}
}

function open(kind: string) {
	const track = { stop: () => live.delete(track) };
	return async () => {
		await permission;
		opened.push(kind);
		live.add(track);
		return { getTracks: () => [track] };
	};
}

beforeEach(() => {
	for (const kind of ['error', 'warn'] as const)
		vi.spyOn(console, kind).mockImplementation(() => {});
	permission = Promise.resolve();
	recorded = undefined;
	opened.length = 0;
	authStore.signIn({ access_token: tokenFor('anna') });
	vi.stubGlobal('MediaRecorder', FakeMediaRecorder);
	vi.stubGlobal('MediaStream', class {});
	vi.stubGlobal('navigator', {
		userAgent: '',
		mediaDevices: {
			enumerateDevices: async () => [{ kind: 'videoinput', deviceId: '', label: '' }],
			getUserMedia: (wanted: MediaStreamConstraints) => open(wanted.audio ? 'voice' : 'camera')(),
			getDisplayMedia: open('screen')
		}
	});
});
afterEach(() => vi.unstubAllGlobals());

function createRecorder() {
	const takes: Blob[][] = [];
	const recorder = new BrowserRecorder((pieces) => takes.push(pieces));
	recorder.voice.isOn = true;
	return { recorder, takes };
}

test('the screen is asked for first, and a camera nobody may name yet can be chosen', async () => {
	const { recorder, takes } = createRecorder();
	await recorder.findDevices();
	expect(recorder.cameras).toEqual([{ id: 'default', label: 'Camera 1' }]);
	Object.assign(recorder.camera, { isOn: true, id: 'default' });
	Object.assign(recorder.screen, { isOn: true, id: 'screen' });
	await recorder.start();
	expect([opened, recorder.recording]).toEqual([['screen', 'voice', 'camera'], true]);
	// The browser's own "Stop sharing"
	recorded!.stop();
	expect([recorder.recording, takes.length, live.size]).toEqual([false, 1, 0]);
});

test('leaving while the browser asks for permission turns everything off again', async () => {
	const answer = deferred<void>();
	permission = answer.promise;
	const { recorder, takes } = createRecorder();
	const starts = [recorder.start(), recorder.start()];
	expect(isReloadHeld()).toBe(true);
	recorder.leave();
	answer.resolve();
	await Promise.all(starts);
	expect([opened, live.size, recorded, takes]).toEqual([['voice'], 0, undefined, []]);
	expect(isReloadHeld()).toBe(false);
});

test('a blocked microphone says what to do', async () => {
	permission = Promise.reject(new DOMException('', 'NotAllowedError'));
	const { recorder } = createRecorder();
	await recorder.start();
	expect(recorder.error).toBe(
		'Microphone/camera access was blocked. Allow access in your browser and try again.'
	);
	expect([recorder.asking, isReloadHeld()]).toEqual([false, false]);
});

test.each([
	['audio/webm;codecs=opus', 'webm', 'video/webm'],
	['video/mp4;codecs=avc1', 'mp4', 'video/mp4'],
	['video/x-matroska;codecs=avc1', 'mkv', 'video/x-matroska']
])('a recording of the type %s ends in %s', async (type, ending, sentType) => {
	const fetch = vi.fn(async (..._: unknown[]) => json({}));
	vi.stubGlobal('fetch', fetch);
	const kept = { id: 'a', userId: 'anna', type, seconds: 3, startedAt: Date.UTC(2026, 0, 1) };
	const about = { title: 'Sync', description: '', language: 'en', meeting_type: 'private' };
	await new BrowserTake([new Blob(['x'])], kept, () => about).send();
	const form = (fetch.mock.calls[0]![1] as RequestInit).body as FormData;
	const file = form.get('file') as File;
	expect([file.name, file.type]).toEqual([
		`recording-2026-01-01T00:00:00.000Z.${ending}`,
		sentType
	]);
	expect(isReloadHeld()).toBe(false);
});
