import { fetchNotifications, type AppNotification } from '#lib/notifications/notifications.ts';

/** What can't be read is missing: the page goes on without it. */
export function orNothing(failure: unknown): [] {
	console.error('Error loading team data:', failure);
	return [];
}

export async function notificationsOf(userId: number | undefined): Promise<AppNotification[]> {
	if (userId) return fetchNotifications(String(userId));
	console.warn('User has no ID, skipping notifications fetch');
	return [];
}
