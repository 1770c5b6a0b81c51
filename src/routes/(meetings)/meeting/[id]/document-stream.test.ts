import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { followDocument } from './document-stream.ts';

class Stream extends EventTarget {
	static latest: Stream;
	close = vi.fn();
	constructor() {
		super();
		Stream.latest = this;
	}
}

beforeEach(() => {
	vi.useFakeTimers();
	vi.stubGlobal('EventSource', Stream);
});
afterEach(() => {
	vi.useRealTimers();
	vi.unstubAllGlobals();
});

test('a stream that says nothing for a minute is lost, unless nobody listens', () => {
	const onLost = vi.fn();
	followDocument(3, () => {}, onLost);
	vi.advanceTimersByTime(50_000);
	Stream.latest.dispatchEvent(new Event('heartbeat'));
	vi.advanceTimersByTime(50_000);
	expect(onLost).not.toHaveBeenCalled();
	vi.advanceTimersByTime(10_000);
	expect(onLost).toHaveBeenCalledOnce();
	expect(Stream.latest.close).toHaveBeenCalled();

	const close = followDocument(3, () => {}, onLost);
	close();
	vi.advanceTimersByTime(100_000);
	expect(onLost).toHaveBeenCalledOnce();
});
