import { expect, test, vi } from 'vitest';
import { readEvents } from './event-stream.ts';

function streamOf(pieces: Uint8Array[], cancel = vi.fn()) {
	return new ReadableStream<Uint8Array>({
		pull(controller) {
			const piece = pieces.shift();
			if (piece) controller.enqueue(piece);
			else controller.close();
		},
		cancel
	});
}

async function eventsOf(body: ReadableStream<Uint8Array>) {
	const events: string[][] = [];
	for await (const { name, data } of readEvents(body)) events.push([name, data]);
	return events;
}

const bytes = (text: string) => new TextEncoder().encode(text);

test.each([
	['named events', 'event: token\ndata: a\n\nevent:done\ndata:b\n\n', ['token a', 'done b']],
	[
		'the name counts for one event',
		'event: token\ndata: a\n\ndata: b\n\n',
		['token a', 'message b']
	],
	['several data lines', 'data: a\ndata:  b\ndata:\n\n', ['message a\n b\n']],
	[
		'comments, other fields and events without data',
		': hi\nid: 7\n\nevent: x\n\n\ndata: a\n\n',
		['message a']
	],
	['a last event that nothing closes', 'event: token\ndata: a', ['token a']],
	['characters of several bytes', 'data: Grüße 👋🏽\n\n', ['message Grüße 👋🏽']],
	['nothing', '', []]
])('%s, however the text is cut and its lines end', async (_, text, expected) => {
	const events = expected.map((event) => event.split(/ (.*)/s).slice(0, 2));
	for (const lineEnd of ['\n', '\r\n', '\r']) {
		const all = bytes(text.replaceAll('\n', lineEnd));
		for (const size of [1, 2, 3, 7, 1000]) {
			const pieces = Array.from({ length: Math.ceil(all.length / size) }, (_, i) =>
				all.slice(i * size, (i + 1) * size)
			);
			expect(await eventsOf(streamOf(pieces))).toEqual(events);
		}
	}
});

test('an event arrives with its blank line, and leaving the loop cancels the request', async () => {
	const cancel = vi.fn();
	const endless = new ReadableStream<Uint8Array>({
		start: (controller) => controller.enqueue(bytes('data: a\r\r')),
		cancel
	});
	for await (const event of readEvents(endless)) {
		expect(event).toEqual({ name: 'message', data: 'a' });
		break;
	}
	expect(cancel).toHaveBeenCalledOnce();
});

test('a connection that breaks fails the loop', async () => {
	const broken = new ReadableStream<Uint8Array>({
		pull: (controller) => controller.error(new TypeError('network error'))
	});
	await expect(eventsOf(broken)).rejects.toThrow('network error');
});
