import { contactNamed, linkContact } from '../organisation/contacts.ts';
import { sampleProject } from '../organisation/projects.ts';
import { onNewOrganisation } from '../world.ts';
import { addTask } from './tasks.ts';

const daysFromNow = (days: number) => new Date(Date.now() + days * 24 * 3600_000).toISOString();

onNewOrganisation((founder, colleagues) => {
	const project_id = sampleProject(founder).id;
	addTask(founder, {
		title: 'Choose the typeface for the headlines',
		description: 'Two candidates are left. Both have the letters for the Danish pages.',
		priority: 'high',
		priority_set_by_user: true,
		due_date: daysFromNow(2),
		project_id,
		created_at: daysFromNow(-4)
	});
	addTask(colleagues[0] ?? founder, {
		title: 'Photograph the second shop',
		description: 'Early in the day, before the chairs are out.',
		priority: 'medium',
		due_date: daysFromNow(6),
		project_id,
		created_at: daysFromNow(-3)
	});
	const hours = addTask(founder, {
		title: 'Collect the opening hours',
		completed: true,
		project_id,
		created_at: daysFromNow(-9)
	});
	linkContact(contactNamed(founder, 'Maja Holm'), { target_type: 'task', target_id: hours.id });
});
