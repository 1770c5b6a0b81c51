/*
 * Runs `LiveRoomState` against a fake LiveKit whose camera request stays open while the room
 * disconnects. The join has to end as 'left', and the camera that arrives late has to be stopped.
 */
import { expect, test, vi } from 'vitest';
import { deferred } from '../../testing.ts';
import { LiveRoomState } from './live-room-state.svelte.ts';

test('a line that ends while the browser asks for the camera ends the visit, camera off', async () => {
	const handlers: Record<string, () => void> = {};
	const camera = deferred<object>();
	const track = { stop: vi.fn() };
	class Room {
		localParticipant = { getTrackPublication: () => undefined, publishTrack: vi.fn() };
		connect = async () => {};
		disconnect = async () => {};
		on(name: string, handler: () => void) {
			handlers[name] = handler;
			return this;
		}
	}
	const livekit = {
		Room,
		RoomEvent: new Proxy({}, { get: (_, name) => name }),
		Track: { Source: {} },
		createLocalVideoTrack: () => camera.promise
	};
	const requestInvite = async () => ({ ws_url: 'wss://media.test', token: 't' });
	const room = new LiveRoomState({ requestInvite }, async () => livekit as never);

	const joining = room.join();
	await vi.waitFor(() => expect(handlers.Disconnected).toBeDefined());
	// The handlers are registered before the connection stands. This turn of the event loop lets
	// `connect` resolve and `joined` be set; a Disconnected before that would be ignored.
	await new Promise((done) => setTimeout(done));
	expect(room.state).toBe('connecting');
	handlers.Disconnected!();
	await joining;
	camera.resolve(track);
	await vi.waitFor(() => expect(track.stop).toHaveBeenCalled());
	expect(room.state).toBe('left');
});
