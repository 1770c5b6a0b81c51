/*
 * Fills a new world with example tasks and what hangs on them. Importing it only registers two
 * hooks: one gives a new person tasks, reminders and signals, the other gives a new organisation
 * tasks in its sample project. Rows are made through the same functions that the other modules
 * export, in the order in which they refer to each other. Dates are counted from the moment a hook
 * runs, so the examples are as urgent on one day as on another.
 */
import { readFileSync } from 'node:fs';
import type { SourceTrace, TaskPriority } from '../../src/lib/tasks/task.ts';
import { meetingTable } from '../meetings/meetings.ts';
// What stands there has to be there first
import '../meetings/samples.ts';
import { contactNamed, linkContact } from '../organisation/contacts.ts';
import { sampleProject } from '../organisation/projects.ts';
import { sampleTitle } from '../sample-titles.ts';
import { keepFile } from '../store.ts';
import { onNewOrganisation, onNewPerson, type Person } from '../world.ts';
import { planEntry } from './artifacts.ts';
import { reply } from './assistant.ts';
import { attach } from './attachments.ts';
import { addItem } from './checklist.ts';
import { draftEntry } from './drafts.ts';
import { addEntry } from './flow.ts';
import { addReminder } from './reminders.ts';
import { addSignals } from './signals.ts';
import { addTask, type TaskRow } from './tasks.ts';

/**
 * Negative numbers lie in the past, and fractions work too: 0.3 is a little over seven hours
 * ahead.
 */
const daysFromNow = (days: number) => new Date(Date.now() + days * 24 * 3600_000).toISOString();
/**
 * The first ten characters of an ISO time are its date, in UTC.
 */
const dayFromNow = (days: number) => daysFromNow(days).slice(0, 10);

type Sample = Pick<TaskRow, 'title'> & Partial<TaskRow>;

/**
 * Marks the priority as a person's own choice, which byAssistant leaves out.
 */
const byHand = (priority: TaskPriority) => ({ priority, priority_set_by_user: true });
const byAssistant = { ai_generated: true, priority: 'medium' } as const;

/** One of each urgency, and two that only the board shows */
const samples: (() => Sample)[] = [
	() => ({
		title: 'Send the invoice for the spring menu',
		description: 'Holm Coffee, 40 copies',
		...byHand('medium'),
		due_date: dayFromNow(-1),
		created_at: daysFromNow(-6)
	}),
	() => ({
		title: 'Confirm the photographer',
		flagged: true,
		flagged_set_by_user: true,
		due_date: dayFromNow(1),
		created_at: daysFromNow(-3)
	}),
	() => ({
		title: 'Pick a name for the Friday note',
		...byHand('high'),
		created_at: daysFromNow(-5)
	}),
	() => ({
		title: 'Renew the domain of the coffee shop',
		...byHand('medium'),
		due_date: dayFromNow(20),
		created_at: daysFromNow(-8)
	}),
	() => ({
		title: 'Sort the pictures of the first shop',
		description: 'Keep the ones with people in them.',
		...byHand('low'),
		created_at: daysFromNow(-18)
	}),
	() => ({
		title: 'Read up on paper from old coffee cups',
		description: 'Who makes it, what it costs, and whether ink stays on it.',
		...byAssistant,
		created_at: daysFromNow(-75)
	})
];

/** The one that shows all that a task can hold. */
function addRichTask(person: Person) {
	const task = addTask(person, {
		title: 'Write the text for the start page',
		description: 'One paragraph, a picture, and the opening hours.\n\nNobody reads more than that.',
		flagged: true,
		flagged_set_by_user: true,
		created_at: daysFromNow(-4)
	});
	addItem(task, { label: 'Collect what guests ask most', status: 'done' });
	// Kept because the headline below needs its id as parent. As this item is in progress, the
	// waiting one further down does not make the whole task count as waiting.
	const draft = addItem(task, { label: 'First draft', status: 'in_progress' });
	addItem(task, { label: 'Headline', parent_id: draft.id });
	addItem(task, { label: 'Danish version', status: 'waiting' });
	// Found relative to this module, so it does not matter from which directory the server is
	// started.
	const sketch = readFileSync(new URL('../../static/teamImage.png', import.meta.url));
	// Has to be attached before the note is written: the note points to it by id, and flowRecord
	// looks that id up among the attachments of the task.
	const file = attach(task, { ...keepFile(sketch, 'image/png'), name: 'sketch.png' });
	addEntry(task, person, {
		type: 'note',
		content: 'This is the mood. **Warm**, and not too many words.',
		extra_data: { attachments: [{ id: file.id, url: '' }] },
		created_at: daysFromNow(-3)
	});
	// The three are made in the order of this list and then moved back by a day, which works
	// because each function hands back the row to be changed. Their times are almost equal, and
	// where they are the same the workflow route sorts by id.
	for (const entry of [planEntry(task), draftEntry(task), reply(task)])
		entry.created_at = daysFromNow(-1);
	return task;
}

function addOwnTasks(person: Person) {
	// The samples are functions so that their dates are counted now and not when the module is
	// loaded. The first two are picked by position for the reminders below, so the invoice and the
	// photographer have to stay at the front of the list.
	const [invoice, photographer] = samples.map((sample) => addTask(person, sample()));
	const text = addRichTask(person);
	const printer = addTask(person, {
		title: 'Get a second offer for the printing',
		created_at: daysFromNow(-16)
	});
	// Its only open item waits, so stalenessOf answers waiting here, although the task is 16 days
	// old.
	addItem(printer, { label: 'Answer from the printer', status: 'waiting' });

	// remindersAbout compares both the type and the id, so a reminder needs the two to show up on
	// its task.
	const about = ({ id }: TaskRow) => ({ related_entity_type: 'task', related_entity_id: id });
	// Two days past, so it counts as an unacknowledged nudge on the invoice. The one for the
	// photographer lies ahead and shows only as the next check-in.
	addReminder(person, {
		message: 'The invoice was to go out last week.',
		scheduled_for: daysFromNow(-2),
		...about(invoice!)
	});
	addReminder(person, {
		message: 'Has the photographer answered?',
		scheduled_for: daysFromNow(0.3),
		...about(photographer!)
	});
	addReminder(person, {
		message: 'Look through this week’s captures',
		scheduled_for: daysFromNow(3)
	});
	// Both share one batch and are answered together, while the call further down opens a batch of
	// its own. Through completes, accepting the first also completes the printer's task.
	addSignals(person, [
		{
			suggestion_type: 'complete',
			domain: 'tasks',
			label: 'Mark “Get a second offer for the printing” as done',
			preview: 'You wrote that the offer is in.',
			source_input: 'The printer’s offer arrived, forty euros less than the first.',
			confidence: 0.86,
			completes: printer.id
		},
		{
			suggestion_type: 'task_breakdown',
			domain: 'tasks',
			label: 'Split the text for the start page into three parts',
			proposal: { parts: ['Headline', 'Paragraph', 'Opening hours'] },
			confidence: 0.64,
			action_url: `/tasks/${text.id}`
		}
	]);
	// Without completes, accepting this one changes no task.
	addSignals(person, [
		{
			suggestion_type: 'schedule',
			domain: 'meetings',
			label: 'Plan a call with Jonas Weber about the paper',
			source_input: 'I should ask Jonas which paper he would take.',
			confidence: 0.42,
			edit_type: 'redirect',
			edit_url: '/new-meeting'
		}
	]);
}

function addFromMeeting(
	person: Person,
	meeting: NonNullable<ReturnType<typeof meetingTable.get>>,
	said: (Pick<TaskRow, 'title'> & Pick<SourceTrace, 'timestamp' | 'quote' | 'role'>)[]
) {
	// Whatever is said besides the title goes into the trace, so a missing quote or time is simply
	// absent there. Team and date are the meeting's own.
	for (const { title, ...moment } of said)
		addTask(person, {
			title,
			...byAssistant,
			team_id: meeting.team_id,
			created_at: meeting.date,
			source_trace: {
				kind: 'meeting',
				label: meeting.name,
				href: `/meeting/${meeting.id}`,
				occurred_at: meeting.date,
				meeting_id: meeting.id,
				...moment
			}
		});
}

/** Many plausible tasks of all sorts, one every half an hour back in time. */
function addManyTasks(person: Person, count: number) {
	for (let i = 0; i < count; i++) {
		// The first is half an hour old, the 48th a full day.
		const created_at = new Date(Date.now() - (i + 1) * 1800_000).toISOString();
		// Twelve tasks in a row share a meeting, and every third meeting is left out below: tasks
		// 24 to 35 come from meeting 2 and get no source.
		const meeting = Math.floor(i / 12);
		// The remainders mix the sorts. Every fourth task is set by hand, with 0, 4 and 8 giving
		// low, high and highest. Every fifth has a due date, from five days ago for task 0 to 30
		// days ahead for task 35, and then again from the start.
		addTask(person, {
			title: sampleTitle(i),
			...(i % 4 ? byAssistant : byHand((['low', 'high', 'highest'] as const)[i % 3]!)),
			flagged: i % 9 === 0,
			due_date: i % 5 ? null : dayFromNow((i % 40) - 5),
			created_at,
			source_trace:
				meeting % 3 === 2
					? null
					: {
							kind: 'meeting',
							label: `Weekly check-in ${meeting + 1}`,
							occurred_at: created_at,
							meeting_id: 1_000_000 + meeting
						}
		});
	}
}

onNewPerson((person: Person & { tasks?: number }) => {
	if (person.has_captured_before) {
		addOwnTasks(person);
		// Only a call of the person's own will do. Without one, the task from a meeting is left
		// out.
		const call = meetingTable.list(({ user_id, is_call }) => is_call && user_id === person.id)[0];
		if (call)
			addFromMeeting(person, call, [
				{
					title: 'Ask for the delivery before the opening',
					timestamp: '00:01:12',
					quote: 'Can you bring them two days before we open?',
					role: person.first_name
				}
			]);
	}
	// Stands outside the condition, so somebody who has captured nothing yet can still start with
	// many tasks. Without a number none are added.
	addManyTasks(person, person.tasks ?? 0);
});

onNewOrganisation((founder, colleagues) => {
	if (!founder.has_captured_before) return;
	const project_id = sampleProject(founder).id;
	addTask(founder, {
		title: 'Choose the typeface for the headlines',
		description: 'Two candidates are left. Both have the letters for the Danish pages.',
		...byHand('high'),
		due_date: dayFromNow(2),
		project_id,
		created_at: daysFromNow(-4)
	});
	// A founder without colleagues gets this one too.
	addTask(colleagues[0] ?? founder, {
		title: 'Photograph the second shop',
		description: 'Early in the day, before the chairs are out.',
		priority: 'medium',
		due_date: dayFromNow(6),
		project_id,
		created_at: daysFromNow(-3)
	});
	// Kept for its id, which the contact is linked to below.
	const hours = addTask(founder, {
		title: 'Collect the opening hours',
		completed: true,
		project_id,
		created_at: daysFromNow(-9)
	});
	linkContact(contactNamed(founder, 'Maja Holm'), { target_type: 'task', target_id: hours.id });

	// One was made there already
	const kickoff = meetingTable.list((meeting) => meeting.project_id === project_id)[0];
	// Neither comes with a quote or a role, and the second not even with a time, as a trace can do
	// without them.
	if (kickoff)
		addFromMeeting(founder, kickoff, [
			{ title: 'Open the site with the menu page', timestamp: '00:21:40' },
			{ title: 'Write down the budget for the first milestone' }
		]);
});
