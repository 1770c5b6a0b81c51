/** The media protocol's reasons for an end of the connection; its package loads with a call only. */
export const DUPLICATE_IDENTITY = 2;
const JOIN_FAILURE = 7;
const SIGNAL_CLOSE = 9;

/**
 * Left here, server shutting down, removed, room deleted, moved to another server, room closed, and
 * the other side absent or unwilling: the call simply is over.
 */
const benign = [1, 3, 4, 5, 8, 10, 11, 12];

const SERVER_LOST = 'Lost the connection to the call server. Check your network and try again.';
const MEDIA_LOST = 'Lost the call media. If you are off wifi this is most likely the TURN relay.';
const MEDIA_NOT_CONNECTED =
	'Could not connect the call media. If you are off wifi this is most likely the TURN relay.';

/** What to tell the user, or null when nothing is wrong. */
export function disconnectText(reason: number | undefined): string | null {
	if (reason !== undefined && benign.includes(reason)) return null;
	return reason === JOIN_FAILURE || reason === SIGNAL_CLOSE ? SERVER_LOST : MEDIA_LOST;
}

export function joinFailureText(error: unknown): string {
	// A `TypeError` is no word for users, such as that the room's client couldn't be loaded
	if (!(error instanceof Error) || error instanceof TypeError) return 'Could not connect the call.';
	return /\b(pc connection|ice|media)\b/i.test(error.message) ? MEDIA_NOT_CONNECTED : error.message;
}
