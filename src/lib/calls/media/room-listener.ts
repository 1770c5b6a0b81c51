import type { Room, RoomEventCallbacks } from 'livekit-client';

/** Listens to a room as long as the signal lasts: one that was left says nothing any more. */
export const roomListener =
	(room: Room, signal: AbortSignal) =>
	<Event extends keyof RoomEventCallbacks>(event: Event, run: RoomEventCallbacks[Event]) =>
		room.on(event, ((...args: Parameters<typeof run>) => {
			if (!signal.aborted) (run as (...args: unknown[]) => void)(...args);
		}) as RoomEventCallbacks[Event]);
