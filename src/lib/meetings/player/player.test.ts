import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { tokenFor } from '../../testing.ts';
import { isPlaylist, unwrapBridgeUrl } from './addresses.ts';
import { playSteadily } from './steady-stream.ts';
import { ownRequests, signedRequests, type StreamRequests } from './stream-requests.ts';
import type { StreamFailure } from './stream.ts';

const here = location.origin;

test.each([
	['/media/a/master.m3u8?token=x', true],
	['https://cdn.example/a.m3u8', true],
	['/media/a/recording?token=x', false]
])('%s is a playlist: %s', (url, answer) => expect(isPlaylist(url)).toBe(answer));

test.each([
	['', 'https://api.example/a/master.m3u8', 'https://api.example/a/master.m3u8'],
	[
		`${here}/_capacitor_http_interceptor_?u=${encodeURIComponent('https://cdn.example/b.m3u8')}`,
		'https://api.example/a.m3u8',
		'https://cdn.example/b.m3u8'
	],
	[`${here}/something`, 'https://api.example/a.m3u8', 'https://api.example/a.m3u8'],
	['https://cdn.example/b.m3u8', 'https://api.example/a.m3u8', 'https://cdn.example/b.m3u8']
])('an answer from "%s" to %s came from %s', (answered, asked, real) =>
	expect(unwrapBridgeUrl(answered, asked)).toBe(real)
);

/** What a request for an address carries, once the player has prepared it. */
async function sent(requests: StreamRequests, playlist: string, address: string) {
	const request = {
		open: vi.fn(),
		setRequestHeader: vi.fn(),
		withCredentials: false
	};
	await requests(playlist)(request as unknown as XMLHttpRequest, address, {} as never);
	const [, url = address] = request.open.mock.calls[0] ?? [];
	return {
		url: url.replace(here, ''),
		signIn: request.setRequestHeader.mock.calls.length > 0,
		cookies: request.withCredentials
	};
}

test.each([
	[signedRequests, '/m/master.m3u8?token=x', `${here}/m/1.ts`, '/m/1.ts?token=x', false],
	[signedRequests, '/m/master.m3u8?token=x', `${here}/m/1.ts?token=y`, '/m/1.ts?token=y', false],
	[signedRequests, '/m/master.m3u8', `${here}/m/1.ts`, '/m/1.ts', true],
	[
		signedRequests,
		'/m/master.m3u8',
		'https://evil.example/1.ts',
		'https://evil.example/1.ts',
		false
	],
	[ownRequests, '/m/master.m3u8?token=x', `${here}/m/1.ts`, '/m/1.ts?token=x', false],
	[ownRequests, '/m/master.m3u8?token=x', `${here}/n/1.ts`, '/n/1.ts', false],
	[ownRequests, '/m/master.m3u8', `${here}/m/1.ts`, '/m/1.ts', false]
])(
	'case %#: %o for %s asks %s as %s, signed in: %s',
	async (requests, playlist, asked, url, signIn) => {
		authStore.signIn({ access_token: tokenFor('5') } as never);
		expect(await sent(requests, playlist, asked)).toEqual({ url, signIn, cookies: signIn });
	}
);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a stream recovers three times in a row, then begins anew after a while', () => {
	const recover = vi.fn();
	const onoutage = vi.fn();
	const streams: { onfailure: (failure: StreamFailure) => void; onprogress?: () => void }[] = [];
	const stopStream = vi.fn();
	const stop = playSteadily(null!, 'a.m3u8', ownRequests, onoutage, (_element, _url, options) => {
		streams.push(options);
		return stopStream;
	});
	const fail = (times: number) => {
		for (let i = 0; i < times; i++)
			streams.at(-1)!.onfailure({ type: 'networkError', details: 'fragLoadError', recover });
	};
	fail(3);
	streams[0]!.onprogress!();
	fail(3);
	expect([recover.mock.calls.length, stopStream.mock.calls.length]).toEqual([6, 0]);
	fail(1);
	expect([stopStream.mock.calls.length, onoutage.mock.calls.length]).toEqual([1, 1]);
	vi.advanceTimersByTime(30_000);
	expect(streams).toHaveLength(2);

	fail(4);
	stop();
	vi.advanceTimersByTime(60_000);
	expect(streams).toHaveLength(2);
});
