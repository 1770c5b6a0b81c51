import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { formatDigestAge, formatPlaybackTime } from './digest.ts';
import { DigestList } from './digest-list.svelte.ts';
import { DigestPlayer } from './digest-player.svelte.ts';

const now = Date.parse('2026-03-14T12:00:00Z');
const hoursAgo = (hours: number) => new Date(now - hours * 3600_000).toISOString();

test.each([
	[-1, 'Today'],
	[23, 'Today'],
	[30, 'Yesterday'],
	[6.5 * 24, '6 days ago'],
	[7 * 24, 'Saturday, March 7, 2026']
])('a digest of %d hours ago', (hours, age) => {
	expect(formatDigestAge(hoursAgo(hours), now)).toBe(age);
});

test.each([
	[NaN, '0:00'],
	[65.9, '1:05'],
	[3600, '60:00']
])('%d seconds', (seconds, text) => expect(formatPlaybackTime(seconds)).toBe(text));

class Sound extends EventTarget {
	playbackRate = 1;
	currentTime = 0;
	duration = NaN;
	address: string;
	play = vi.fn(async () => this.tell('play'));
	pause = vi.fn(() => this.tell('pause'));

	constructor(address: string) {
		super();
		this.address = address;
	}

	tell(event: string, state: Partial<Sound> = {}) {
		Object.assign(this, state);
		this.dispatchEvent(new Event(event));
	}
}

function somePlayer() {
	const sounds: Sound[] = [];
	const player = new DigestPlayer((address) => {
		sounds.push(new Sound(address));
		return sounds.at(-1) as unknown as HTMLAudioElement;
	});
	return { player, sounds };
}

const [monday, friday] = ['monday', 'friday'].map((filename) => ({
	filename,
	url: `/sound/${filename}`
})) as [{ filename: string; url: string }, { filename: string; url: string }];

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('another digest begins at 0 at the chosen speed, and the first one is silent', () => {
	const { player, sounds } = somePlayer();
	player.cycleSpeed();
	player.toggle(monday);
	const [first] = sounds as [Sound];
	expect(first.playbackRate).toBe(1.25);
	expect(player.seekByKey('ArrowRight')).toBe(false);
	first.tell('loadedmetadata', { duration: 40 });
	first.tell('timeupdate', { currentTime: 10 });
	expect(player.progress).toBe(25);

	player.toggle(friday);
	expect(first.pause).toHaveBeenCalled();
	expect(player).toMatchObject({ current: friday, playing: true, position: 0, duration: 0 });
	first.tell('timeupdate', { currentTime: 11 });
	expect(player.position).toBe(0);
});

test('who pauses it from outside is believed; the next press begins anew', () => {
	const { player, sounds } = somePlayer();
	player.toggle(monday);
	sounds[0]!.tell('pause');
	expect(player.isPlaying(monday)).toBe(false);
	sounds[0]!.tell('play');
	expect(player.isPlaying(monday)).toBe(true);
	player.toggle(monday);
	expect(player.playing).toBe(false);
	player.toggle(monday);
	expect(sounds).toHaveLength(2);
});

test('keys move by five seconds, never past an end', () => {
	const { player, sounds } = somePlayer();
	player.toggle(monday);
	const [sound] = sounds as [Sound];
	sound.tell('loadedmetadata', { duration: 12 });
	const places = ['ArrowRight', 'ArrowUp', 'ArrowRight', 'ArrowLeft', 'Home', 'ArrowDown', 'End'];
	expect(places.map((key) => player.seekByKey(key) && sound.currentTime)).toEqual([
		5, 10, 12, 7, 0, 0, 12
	]);
	expect(player.seekByKey('Tab')).toBe(false);
	sound.tell('ended');
	expect(player).toMatchObject({ playing: false, progress: 100 });
});

test('sound that breaks off or never comes has failed', () => {
	const { player, sounds } = somePlayer();
	player.toggle(monday);
	sounds[0]!.tell('error');
	expect(player).toMatchObject({ playing: false, failed: true });
	player.toggle(monday);
	player.toggle(monday);
	vi.advanceTimersByTime(20_000);
	expect(player.failed).toBe(false);
	player.toggle(monday);
	vi.advanceTimersByTime(20_000);
	expect(player).toMatchObject({ playing: false, failed: true });
});

test('a week without activity leaves the list, and a list that never came is asked for', async () => {
	const fetchDigests = vi.fn(async () => [monday]);
	const generateDigest = vi.fn(async () => ({ status: 'skipped' }));
	const list = new DigestList({ fetchDigests, generateDigest });
	fetchDigests.mockRejectedValueOnce(new TypeError());
	await list.load();
	expect(list).toMatchObject({ error: 'Could not load your digests.', digests: undefined });
	await Promise.all([list.generate(), list.generate()]);
	expect(generateDigest).toHaveBeenCalledTimes(1);
	expect(list).toMatchObject({
		digests: [monday],
		notice: 'Nothing to summarise. No activity this week.'
	});
	generateDigest.mockRejectedValueOnce(new TypeError());
	await list.generate();
	expect(list).toMatchObject({
		error: 'Could not generate a digest.',
		notice: '',
		digests: [monday]
	});
});
