// @vitest-environment node
import { expect, test } from 'vitest';
import { freshPerson } from '../test-person.ts';

type Waiting = { id: number; action_type: string; status: string };

test('what an agent drafted is done once, by its user alone', async () => {
	const person = await freshPerson();
	const stranger = await freshPerson();
	const { body } = await person.ask('GET', '/api/v1/connections');
	const [agent] = body.connections;
	const listed = async () =>
		(await person.ask('GET', `/api/v1/connections/${agent.id}/transactions`)).body as Waiting[];
	const waiting = await listed();
	const decide = async (type: string, decision = 'approve', by = person) => {
		const { id } = waiting.find(({ action_type }) => action_type === type)!;
		return by.ask('POST', `/api/v1/connections/transactions/${id}/${decision}`);
	};
	const contacts = async () =>
		(await person.ask('GET', '/api/v1/contacts?q=Petra')).body.length as number;

	expect((await decide('add_contact', 'approve', stranger)).status).toBe(404);
	expect(await contacts()).toBe(0);
	for (const decision of ['approve', 'approve', 'reject'])
		expect((await decide('add_contact', decision)).body.status).toBe('executed');
	expect(await contacts()).toBe(1);
	expect((await decide('complete_task')).body).toEqual({
		status: 'failed',
		error_message: 'Task not found'
	});
	expect((await decide('create_task', 'reject')).body.status).toBe('rejected');
	expect((await listed()).filter(({ status }) => status === 'pending_approval')).toHaveLength(
		waiting.length - 3
	);
});
