import { expect, test, vi } from 'vitest';
import { Playback } from '#lib/meetings/player/playback.svelte.ts';
import type { MeetingTrack, TrackManifest } from '#lib/meetings/track-manifest.ts';
import { TrackPlayer } from './track-player.svelte.ts';

const camera = (id: number, offset_seconds = 0): MeetingTrack => ({
	id,
	kind: 'camera',
	url: `/${id}`,
	publisher_identity: `p${id}`,
	offset_seconds
});

function manifestOf(tracks: MeetingTrack[], clock?: TrackManifest['clock']): TrackManifest {
	const identities = [...new Set(tracks.map((track) => track.publisher_identity))];
	return {
		has_tracks: true,
		meeting_id: 5,
		total_duration_seconds: 120,
		tracks,
		participants: identities.map((identity) => ({ identity })),
		clock
	};
}

/** A media element without a browser behind it */
function fakeMedia(state: { currentTime?: number; readyState?: number; duration?: number } = {}) {
	const media = {
		currentTime: 0,
		readyState: 4,
		duration: 120,
		playbackRate: 1,
		paused: true,
		ended: false,
		play: async () => void (media.paused = false),
		pause: () => void (media.paused = true),
		...state
	};
	return media;
}

function playerOf(manifest: TrackManifest) {
	const onMediaError = vi.fn();
	const playback = new Playback(() => {});
	let now = 0;
	const player = new TrackPlayer(playback, onMediaError, () => now);
	player.take(manifest);
	const wait = (ms: number) => {
		for (const end = now + ms; now < end;) {
			now += 250;
			player.sync();
		}
	};
	const show = (track: MeetingTrack, media = fakeMedia()) => {
		player.playVideo(track)(media as unknown as HTMLVideoElement);
		return media;
	};
	return { player, playback, onMediaError, wait, show };
}

test.each([
	[0.05, 10.05, 1],
	[0.2, 10.2, 0.95],
	[-0.2, 9.8, 1.05],
	[-0.5, 10, 1]
])('a video that is %s s off is at %s s and plays at %s', (drift, time, rate) => {
	const { player, playback, show } = playerOf(manifestOf([camera(1)]));
	playback.position = 10;
	const video = show(camera(1), fakeMedia({ currentTime: 10 + drift }));
	player.sync();
	expect([video.currentTime, video.playbackRate]).toEqual([time, rate]);
});

test('a camera waits at its start until the meeting gets there', () => {
	const late = camera(1, 12);
	const { player, playback, show, wait } = playerOf(manifestOf([late]));
	playback.position = 11.5;
	const video = show(late, fakeMedia({ currentTime: 3 }));
	player.play();
	expect([video.currentTime, video.paused]).toEqual([0, true]);
	wait(500);
	expect(video.paused).toBe(false);
});

test('a stalled video holds up the others for 6 s at most', () => {
	const tracks = [camera(1), camera(2)];
	const { player, playback, onMediaError, show, wait } = playerOf(manifestOf(tracks));
	const [fine, slow] = tracks.map((track) => show(track));
	player.play();
	wait(1000);
	slow!.readyState = 2;
	wait(3000);
	const { position } = playback;
	expect([player.isBuffering, fine!.paused, position]).toEqual([true, true, 1.25]);
	wait(4000);
	expect([player.isBuffering, fine!.paused, player.dropped.size]).toEqual([false, false, 1]);
	expect(onMediaError).toHaveBeenCalledOnce();
	expect(player.stage.tiles.map(({ isUnavailable }) => isUnavailable)).toEqual([false, true]);
});

test('sound that ends early leaves the rest to the timer, which stops at the end', () => {
	const { player, playback, wait } = playerOf(
		manifestOf([camera(1)], { ready: true, url: '/a.mp4' })
	);
	const sound = fakeMedia({ currentTime: 99, duration: 100 });
	player.playSound(sound as unknown as HTMLAudioElement);
	player.play();
	expect(playback.position).toBe(99);
	sound.currentTime = 100;
	wait(1250);
	expect(playback.position).toBeCloseTo(101);
	wait(20_000);
	expect([playback.position, player.isPlaying]).toEqual([120, false]);
	player.play();
	expect([sound.currentTime, player.isPlaying]).toEqual([0, true]);
});

test('a shared screen takes the stage, and six videos play at most', () => {
	const screen: MeetingTrack = { ...camera(9, 10), kind: 'screenshare', end_seconds: 20 };
	const cameras = [1, 2, 3, 4, 5, 6, 7, 8].map((id) => camera(id));
	const { player, playback } = playerOf(manifestOf([...cameras, screen]));
	const seen = [5, 15, 20].map((position) => {
		playback.position = position;
		return [player.stage.layout, [...player.stage.decoded].join('')];
	});
	expect(seen).toEqual([
		['grid', '123456'],
		['screenshare', '912345'],
		['grid', '123456']
	]);
	player.stage.focus('p8');
	expect([...player.stage.decoded]).toEqual([8]);
});
