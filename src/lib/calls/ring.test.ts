import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../testing.ts';
import { Ring } from './ring.svelte.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function fakeContext(resume: () => Promise<void>) {
	const frequencies: number[] = [];
	const param = { setValueAtTime() {}, exponentialRampToValueAtTime() {} };
	const node = { connect: () => node, start() {}, stop() {}, gain: param };
	const context = {
		state: 'suspended',
		currentTime: 0,
		resume: vi.fn(async () => {
			await resume();
			context.state = 'running';
		}),
		suspend: vi.fn(async () => {}),
		createGain: () => node,
		createOscillator: () => ({
			...node,
			frequency: {
				set value(hertz: number) {
					frequencies.push(hertz);
				}
			}
		})
	};
	const ring = new Ring(() => context as unknown as AudioContext);
	return { ring, context, frequencies };
}

test('a ring waits for the browser, then plays its pattern again and again', async () => {
	const allowed = deferred<void>();
	const { ring, context, frequencies } = fakeContext(() => allowed.promise);
	ring.start('incoming');
	ring.start('incoming');
	expect(context.resume).toHaveBeenCalledOnce();
	await vi.advanceTimersByTimeAsync(400);
	expect(ring.audio).toBe('blocked');
	allowed.resolve();
	await vi.advanceTimersByTimeAsync(3400);
	expect(ring.audio).toBe('audible');
	expect(frequencies).toEqual([440, 659.25, 440, 659.25]);
	ring.start('ringback');
	await vi.advanceTimersByTimeAsync(3999);
	expect(frequencies.slice(4)).toEqual([392]);
});

test('a ring that was stopped stays silent when the browser allows it late', async () => {
	const allowed = deferred<void>();
	const { ring, frequencies } = fakeContext(() => allowed.promise);
	ring.start('incoming');
	ring.stop();
	allowed.resolve();
	await vi.advanceTimersByTimeAsync(5000);
	expect([ring.audio, frequencies]).toEqual(['idle', []]);
});

test('without audio synthesis there is no ring, and that is said', () => {
	const ring = new Ring(() => null);
	ring.start('incoming');
	expect(ring.audio).toBe('unsupported');
});
