import { error, redirect } from '@sveltejs/kit';
import { ConnectionError, messageOf } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchUser } from '#lib/auth/current-user.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';
import { fetchMeeting } from './requests.ts';

export const load: PageLoad = async ({ params: { id }, url, untrack }) => {
	const { userId } = authStore;
	if (!userId) {
		const here = untrack(() => url.pathname + url.search);
		redirect(302, `/login?redirect=${encodeURIComponent(here)}`);
	}
	// Neither holds up the meeting
	const user = fetchUser();
	const notifications = fetchNotifications();
	let meeting: Meeting;
	try {
		meeting = await fetchMeeting(id);
	} catch (failure) {
		console.error('Error loading meeting:', failure);
		error(404, {
			message: messageOf(failure, 'Could not load meeting data'),
			// Nobody said that the meeting is gone
			...(failure instanceof ConnectionError && { awaits: 'network' as const })
		});
	}
	return { meetingId: id, userId, meeting, user, notifications };
};
