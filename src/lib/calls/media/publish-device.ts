import type { LocalTrack, Room } from 'livekit-client';
import { during } from './during.ts';

/**
 * Publishes a microphone, camera or screen that the user is still being asked for. It goes off with
 * the room: also when the permission comes after the room was left.
 */
export async function publishDevice<Track extends LocalTrack>(
	room: Room,
	signal: AbortSignal,
	opening: Promise<Track>
): Promise<Track> {
	const track = await during(signal, opening, (late) => late.stop());
	signal.addEventListener('abort', () => track.stop());
	try {
		await during(signal, room.localParticipant.publishTrack(track));
	} catch (error) {
		track.stop();
		throw error;
	}
	return track;
}
