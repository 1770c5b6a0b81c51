import * as v from 'valibot';
import { addContact } from '../organisation/contacts.ts';
import { projectFor, projectsOf } from '../organisation/projects.ts';
import { checked, filled } from '../request.ts';
import { addTask, setCompleted, taskToChange } from '../tasks/tasks.ts';
import { onNewOrganisation, onNewPerson } from '../world.ts';
import { agentOf } from './connections.ts';
import { onApproval, waitingActions } from './transactions.ts';

onApproval('create_task', (person, payload) => {
	const { title } = checked(v.object({ title: filled('A task needs a title') }), payload);
	addTask(person, { title, ai_generated: true });
});

onApproval('complete_task', (person, { task_id }) =>
	setCompleted(taskToChange(person, task_id), person, true)
);

onApproval('add_contact', (person, payload) => {
	const details = v.object({ name: filled('A contact needs a name'), notes: v.string() });
	addContact(person, checked(details, payload));
});

onApproval('add_project_member', (person, payload) => {
	const { project_id, user_id } = checked(
		v.object({ project_id: v.number(), user_id: v.number() }),
		payload
	);
	const project = projectFor(person, project_id, 'owner');
	if (project.members.some((member) => member.user_id === user_id)) return;
	project.members = [...project.members, { user_id, role: 'viewer' }];
});

onNewPerson((person) => {
	waitingActions(person, agentOf(person), [
		{
			action_type: 'create_task',
			action_summary: 'Create the task “Book a van for the market”',
			action_payload: { title: 'Book a van for the market' }
		},
		{
			action_type: 'add_contact',
			action_summary: 'Add Petra Holm, who delivers the paper, to your contacts',
			action_payload: { name: 'Petra Holm', notes: 'Delivers the paper' }
		},
		{
			action_type: 'complete_task',
			action_summary: 'Tick off “Order paper cups”',
			// Deleted since the agent saw it
			action_payload: { task_id: 0 }
		}
	]);
});

onNewOrganisation((founder, [colleague]) => {
	const project = projectsOf(founder).find(({ name }) => name === 'Printed menus');
	if (!colleague || !project) return;
	waitingActions(founder, agentOf(founder), [
		{
			action_type: 'add_project_member',
			action_summary: `Let ${colleague.first_name || colleague.username} see the project “Printed menus”`,
			action_payload: { project_id: project.id, user_id: colleague.id }
		}
	]);
});
