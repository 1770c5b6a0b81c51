import { flushSync, mount, unmount } from 'svelte';
import { expect, test } from 'vitest';
import NotificationCentre from './NotificationCentre.svelte';
import type { AppNotification } from './notifications.ts';

test('the centre counts what is unread, and marks it read in the list of its page', async () => {
	const entry = { text: 'Shared with you', time: 'Just now', related_entity_type: 'document' };
	const page = $state<{ list: AppNotification[] }>({
		list: [
			{ id: 1, ...entry, read: true },
			{ id: 2, ...entry, read: false },
			{ id: 3, ...entry }
		]
	});
	const centre = mount(NotificationCentre, {
		target: document.body,
		props: {
			get notifications() {
				return page.list;
			},
			set notifications(changed) {
				page.list = changed;
			}
		}
	});
	const button = (text: string) =>
		[...document.querySelectorAll('button')].find((b) => b.textContent.includes(text))!;
	const heading = () => document.querySelector('section')!.firstElementChild!.textContent;

	document.querySelector('button')!.click();
	flushSync();
	expect(heading()).toContain('2');
	button('Shared with you').click();
	flushSync();
	expect(heading()).toContain('Notifications');

	button('Mark all as read').click();
	flushSync();
	expect(heading()).not.toContain('2');
	expect(page.list.every((notification) => notification.read)).toBe(true);
	await unmount(centre);
});
