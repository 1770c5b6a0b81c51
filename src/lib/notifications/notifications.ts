import { apiUrl } from '../api/addresses.ts';
import { fetchWithAuth } from '../api/fetch-with-auth.ts';
import { listIn } from '../api/list.ts';
import { path, query } from '../api/path.ts';

export type AppNotification = {
	id: number;
	read?: boolean;
	text: string;
	/** When it happened, as it is shown */
	time: string;
	imageSrc?: string;
	related_entity_type?: string;
	related_entity_id?: number | string;
};

/** Never fails: a page without its notifications is still a page. */
export async function fetchNotifications(userId?: number | string): Promise<AppNotification[]> {
	const url = apiUrl(`/api/v1/notifications${query({ user_id: userId })}`);
	console.log('Fetching notifications from:', url);
	try {
		const response = await fetchWithAuth(url);
		if (response.ok) return listIn(await response.json());
		if (response.status === 404) {
			console.log('Notifications endpoint not found');
			return [];
		}
		throw new Error(
			response.status === 401
				? 'Authentication error when fetching notifications - unauthorized access'
				: `Error fetching notifications: ${response.status} ${await response.text()}`
		);
	} catch (error) {
		console.error('Error in fetchNotifications:', error);
		return [];
	}
}

/** Answers null when it could not be marked. */
export async function markNotificationRead(id: number): Promise<unknown> {
	try {
		const response = await fetchWithAuth(apiUrl(path`/api/v1/notifications/${id}/read`), {
			method: 'PATCH'
		});
		if (response.ok) return await response.json();
		const text = await response.text();
		console.error(`Failed to mark notification as read: ${response.status} ${text}`);
	} catch (error) {
		console.error('Error marking notification as read:', error);
	}
	return null;
}

/** The page that a click on a notification opens, or null when there is none. */
export function notificationRoute(notification: AppNotification): string | null {
	const { related_entity_type: type, related_entity_id: id = '' } = notification;
	switch (type) {
		case 'meeting':
			return path`/meeting/${id}`;
		case 'task':
			return `/tasks${query({ highlight: id })}`;
		case 'digest':
			return '/digests';
		case 'atom':
			return '/flow';
		default:
			return null;
	}
}
