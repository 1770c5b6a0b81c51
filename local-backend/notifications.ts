import { Hono } from 'hono';
import type { AppNotification } from '../src/lib/shell/notifications.ts';
import { signedIn, type Signed } from './sessions.ts';
import { onNewPerson, Table } from './world.ts';

export const notificationTable = new Table<AppNotification & { id: number; user_id: number }>();

onNewPerson((person) => {
	notificationTable.add({
		user_id: person.id,
		read: false,
		text: 'Welcome to Quillora. Capture your first thought with Ctrl+Shift+Space.',
		time: 'Just now',
		related_entity_type: 'atom'
	});
});

export const notifications = new Hono<Signed>();

notifications.get('/api/v1/notifications', signedIn, (c) =>
	c.json(
		notificationTable
			.list((n) => n.user_id === c.get('person').id)
			.reverse()
			.map(({ user_id: _owner, ...notification }) => notification)
	)
);

notifications.patch('/api/v1/notifications/:id/read', signedIn, (c) => {
	const notification = notificationTable.get(c.req.param('id'));
	if (notification?.user_id !== c.get('person').id)
		return c.json({ detail: 'No such notification' }, 404);
	notification.read = true;
	return c.json({ id: notification.id, read: true });
});
