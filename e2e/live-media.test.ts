/*
 * Puts several browsers into one live room and checks by the sound that arrives, not by what a
 * page claims, who hears whom. `join` connects a page and leaves its room on `window`, where
 * `received` and the test reach it later. Hosts get their invite from the meeting, guests through
 * `inviteGuest`. `received` takes over a second, so its results are polled until they fit.
 */
import { readFile } from 'node:fs/promises';
import type { APIRequestContext, Browser, Page } from '@playwright/test';
import type { Room } from 'livekit-client';
import type { LiveRoomInvite } from '../src/lib/calls/live/live-room.ts';
import { expect, headersOf, test } from './test.ts';

/**
 * What `join` leaves in the page for later calls. `left` stays undefined until the room is
 * disconnected, then holds the reason.
 */
declare global {
	interface Window {
		LivekitClient: typeof import('livekit-client');
		room: Room;
		left?: number;
	}
}

const client = new URL(
	'../node_modules/livekit-client/dist/livekit-client.umd.js',
	import.meta.url
);

/** Joins from a page of the app, whose rules for connections count. */
async function join(browser: Browser, invite: LiveRoomInvite) {
	// A context of its own keeps each participant's cookies and storage apart, as on separate
	// devices.
	const page = await (await browser.newContext()).newPage();
	await page.goto('/login');
	await page.evaluate(await readFile(client, 'utf8'));
	await page.evaluate(async ({ ws_url, token }) => {
		const room = new window.LivekitClient.Room({ publishDefaults: { simulcast: false } });
		window.room = room;
		// The listeners are added before connecting, so that tracks arriving right away are not
		// missed.
		room.on('trackSubscribed', (track) => void document.body.append(track.attach()));
		room.on('disconnected', (reason) => (window.left = reason));
		await room.connect(ws_url, token);
		await room.localParticipant.setMicrophoneEnabled(true);
	}, invite);
	return page;
}

/** Who is heard right now. */
const received = (page: Page) =>
	page.evaluate(async () => {
		const sources = [...window.room.remoteParticipants.values()].flatMap((person) =>
			[...person.trackPublications.values()].map(({ track, source }) => ({
				name: `${person.name} ${source}`,
				track
			}))
		);
		// Reads the energy in the order of `sources`, so that both readings can be compared by
		// index. The total only grows while sound comes in: a muted microphone adds nothing, and a
		// missing track counts as 0 both times.
		const amounts = () =>
			Promise.all(
				sources.map(async ({ track }) => {
					const reports = [...((await track?.getRTCStatsReport())?.values() ?? [])];
					const report = reports.find(({ type }) => type === 'inbound-rtp');
					return report?.totalAudioEnergy ?? 0;
				})
			);
		const before = await amounts();
		// The test device beeps once a second
		await new Promise((done) => setTimeout(done, 1200));
		const after = await amounts();
		return sources
			.filter((_, index) => after[index] > before[index])
			.map(({ name }) => name)
			.sort();
	});

async function inviteGuest(request: APIRequestContext, meeting_id: number, display_name: string) {
	const links = await (await request.post('/local/guest-links', { data: { meeting_id } })).json();
	// The base address matters only if the link comes without a host; what is needed is its
	// `invite` parameter, which is then exchanged for access to the room.
	const invite_token = new URL(links.invite, 'http://localhost').searchParams.get('invite');
	const data = { invite_token, display_name };
	return (await request.post('/api/v1/meetings/live/guest', { data })).json();
}

test('people in a live room go on hearing each other, whatever happens to the line', async ({
	browser,
	request,
	person
}) => {
	test.setTimeout(90_000);
	const headers = await headersOf(request, person);
	const found = await request.get('/api/v1/search?type_filter=meeting&q=check-in', { headers });
	// Search results carry ids such as `meeting_12`; the calls below need the 12.
	const meetingId = Number((await found.json()).results[0].id.replace('meeting_', ''));
	// A function, because the second device below needs an invite of its own.
	const hostInvite = async () =>
		(await request.post(`/api/v1/meetings/${meetingId}/live`, { headers, data: {} })).json();

	const host = await join(browser, await hostInvite());
	const zoe = await join(browser, await inviteGuest(request, meetingId, 'Zoe'));
	await expect.poll(() => received(zoe)).toEqual(['Tess Ting microphone']);
	await expect.poll(() => received(host)).toEqual(['Zoe microphone']);

	await zoe.evaluate(() => window.room.localParticipant.setMicrophoneEnabled(false));
	await expect.poll(() => received(host)).toEqual([]);
	await zoe.evaluate(() => window.room.localParticipant.setMicrophoneEnabled(true));
	// Comes right after the microphone is switched back on, and sound must flow both ways again
	// afterwards.
	await zoe.evaluate(() => window.room.simulateScenario('signal-reconnect'));
	await expect.poll(() => received(host)).toEqual(['Zoe microphone']);
	await expect.poll(() => received(zoe)).toEqual(['Tess Ting microphone']);

	// The same person on another device takes the place
	const phone = await join(browser, await hostInvite());
	await expect.poll(() => host.evaluate(() => window.left)).toBe(2);
	await expect.poll(() => received(phone)).toEqual(['Zoe microphone']);
	// One entry, not two: the first device has left the room and the second is heard in its place.
	await expect.poll(() => received(zoe)).toEqual(['Tess Ting microphone']);

	await phone.evaluate(() => window.room.disconnect());
	await expect.poll(() => received(zoe)).toEqual([]);
});
