import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isReloadHeld } from '#lib/busy.ts';
import { Recorder } from './recorder.svelte.ts';

class FakeMediaRecorder {
	static isTypeSupported = (type: string) => type === 'audio/mp4';
	state = 'inactive';
	ondataavailable?: (event: { data: Blob }) => void;
	onstop?: () => void;
	start() {
		this.state = 'recording';
	}
	stop() {
		this.state = 'inactive';
		setTimeout(() => {
			this.ondataavailable?.({ data: new Blob(['sound']) });
			this.onstop?.();
		});
	}
}

const track = { live: true, stop: () => (track.live = false) };
let allow: () => void;
let deny: (reason: Error) => void;

beforeEach(() => {
	vi.useFakeTimers();
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.stubGlobal('MediaRecorder', FakeMediaRecorder);
	const getUserMedia = () =>
		new Promise((resolve, reject) => {
			deny = reject;
			allow = () => {
				track.live = true;
				resolve({ getTracks: () => [track] });
			};
		});
	vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
});

afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
});

function record(maxDuration = 300) {
	const takes: Blob[] = [];
	const recorder = new Recorder(() => ({
		maxDuration,
		softDuration: 60,
		onRecordingComplete: (recording) => takes.push(recording)
	}));
	void recorder.start();
	return { recorder, takes };
}

const settle = () => vi.advanceTimersByTimeAsync(10);

async function hintsOf(maxDuration: number) {
	const { recorder, takes } = record(maxDuration);
	allow();
	await settle();
	const hints: [number, string][] = [];
	while (recorder.recording) {
		await vi.advanceTimersByTimeAsync(1000);
		if (recorder.hint !== (hints.at(-1)?.[1] ?? '')) hints.push([recorder.elapsed, recorder.hint]);
	}
	return { hints, takes, elapsed: recorder.elapsed };
}

const wrapUp = 'Wrapping up, 15 seconds left';
const final = 'Final thoughts, 5 seconds remaining';
const goOn = "Keep going. Tap stop when you're done";

test.each([
	[300, [60, goOn], [65, ''], [285, wrapUp], [295, final]],
	[60, [45, wrapUp], [55, final], [60, goOn]]
])('a take of at most %i s hints at its end and stops by itself', async (limit, ...expected) => {
	const { hints, takes, elapsed } = await hintsOf(limit);
	expect(hints).toEqual(expected);
	expect(elapsed).toBe(limit);
	expect(takes.map(({ size, type }) => [size, type])).toEqual([[5, 'audio/mp4']]);
	expect(track.live).toBe(false);
	expect(isReloadHeld()).toBe(false);
});

test('a take thrown away reaches nobody, and the next one is whole', async () => {
	const { recorder, takes } = record();
	allow();
	await settle();
	expect(isReloadHeld()).toBe(true);
	recorder.discard();
	void recorder.start();
	await settle();
	expect([takes.length, recorder.recording]).toEqual([0, true]);
	allow();
	await settle();
	recorder.stop();
	await settle();
	expect([takes.length, recorder.recording, track.live]).toEqual([1, false, false]);
});

test.each(['stop', 'discard'] as const)(
	'%s while the browser asks for permission turns the microphone off again',
	async (end) => {
		const { recorder, takes } = record();
		recorder[end]();
		expect(recorder.recording).toBe(false);
		allow();
		await settle();
		expect([takes.length, recorder.recording, track.live]).toEqual([0, false, false]);
		expect(isReloadHeld()).toBe(false);
	}
);

test.each([
	['a refused permission', () => deny(new Error('No'))],
	[
		'a recorder that cannot be created',
		() => {
			vi.stubGlobal('MediaRecorder', { isTypeSupported: () => false });
			allow();
		}
	]
])('%s leaves nothing running', async (_, fail) => {
	const { recorder } = record();
	fail();
	await settle();
	expect(recorder.error).toBe('Microphone access denied or not available.');
	expect([recorder.recording, track.live, isReloadHeld()]).toEqual([false, false, false]);
});
