import type { TrackPlayer } from './track-player.svelte.ts';

const SKIP_SECONDS = 10;

const actions: Record<string, (player: TrackPlayer) => void> = {
	' ': (player) => player.togglePlay(),
	k: (player) => player.togglePlay(),
	ArrowLeft: (player) => player.seek(player.position - SKIP_SECONDS),
	ArrowRight: (player) => player.seek(player.position + SKIP_SECONDS),
	ArrowUp: (player) => player.setVolume(player.volume + 0.1),
	ArrowDown: (player) => player.setVolume(player.volume - 0.1),
	m: (player) => player.toggleMuted(),
	',': (player) => player.setSpeed(player.speed - 0.25),
	'.': (player) => player.setSpeed(player.speed + 0.25)
};

/** The keys of a player, unless the focused control has a use for them itself. */
export function handlePlayerKey(event: KeyboardEvent, player: TrackPlayer) {
	const { key, target, ctrlKey, metaKey, altKey } = event;
	const action = Object.hasOwn(actions, key) ? actions[key] : undefined;
	if (!action || ctrlKey || metaKey || altKey) return;
	const focused = target as HTMLElement;
	if (focused.matches('input, textarea, select') || (key === ' ' && focused.matches('button')))
		return;
	event.preventDefault();
	action(player);
}
