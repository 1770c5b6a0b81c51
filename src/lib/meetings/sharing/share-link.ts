import { WEB_URL } from '$app/env/public';
import { path } from '../../api/path.ts';

/** The address of a meeting for others; of the app, where no meeting is at hand. */
export function meetingShareLink(meetingId?: number | string): string {
	const app = (WEB_URL || location.origin).replace(/\/+$/, '');
	return app + (meetingId === undefined ? '/' : path`/meeting/${meetingId}`);
}
