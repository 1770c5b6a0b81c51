/*
 * Keeps reminders, each owned by one person and either standing alone or pointing to something by
 * type and id. Both the routes and remindersAbout read through soonestFirst, so they share one
 * order. There is no mark for an answered reminder: dismissing removes the row, and what is left
 * in the table still stands.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { Reminder } from '../../src/lib/tasks/dashboard.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, ownRow } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { onTaskRemoved, type TaskRow } from './tasks.ts';

type ReminderRow = Required<Reminder> & { user_id: number };

const table = new Table<ReminderRow>('reminders');

/**
 * Without related fields the reminder is about nothing in particular. The owner is written last,
 * so details cannot change it.
 */
export const addReminder = (
	person: Person,
	details: Pick<Reminder, 'message' | 'scheduled_for'> & Partial<Reminder>
) =>
	table.add({
		related_entity_type: null,
		related_entity_id: null,
		...details,
		user_id: person.id
	});

const soonestFirst = (wanted: (reminder: ReminderRow) => boolean) =>
	table.list(wanted).sort((a, b) => Date.parse(a.scheduled_for) - Date.parse(b.scheduled_for));

/** The owner's reminders of a task that nobody has answered. */
export const remindersAbout = ({ id, user_id }: TaskRow) =>
	soonestFirst(
		(reminder) =>
			reminder.related_entity_id === id &&
			reminder.related_entity_type === 'task' &&
			reminder.user_id === user_id
	);

// Takes the reminders of everybody about this task, not just the owner's that remindersAbout
// finds. The type is compared too, because something of another kind may have the same id.
onTaskRemoved(({ id }) => {
	for (const reminder of table.list())
		if (reminder.related_entity_type === 'task' && reminder.related_entity_id === id)
			table.remove(reminder.id);
});

const reminderRecord = ({ user_id: _owner, ...reminder }: ReminderRow): Reminder => reminder;

export const reminders = new Hono<Signed>();

reminders.get('/api/v1/reminders/upcoming', signedIn, (c) =>
	c.json(soonestFirst(({ user_id }) => user_id === c.get('person').id).map(reminderRecord))
);

/**
 * Any text that Date.parse can read is kept as sent, which is why the sorting compares parsed
 * times and not the texts.
 */
const time = v.pipe(
	v.string(),
	v.check((text) => !Number.isNaN(Date.parse(text)), 'That is no time')
);

reminders.patch('/api/v1/reminders/:id/reschedule', signedIn, async (c) => {
	const reminder = ownRow(table, c.req.param('id'), c.get('person'), 'reminder');
	// The body is checked before anything is assigned, so a refused one leaves the old time in
	// place.
	reminder.scheduled_for = (await bodyOf(c, v.object({ scheduled_for: time }))).scheduled_for;
	return c.json(reminderRecord(reminder));
});

reminders.patch('/api/v1/reminders/:id/dismiss', signedIn, (c) => {
	const { id } = ownRow(table, c.req.param('id'), c.get('person'), 'reminder');
	table.remove(id);
	return c.json({ id });
});
