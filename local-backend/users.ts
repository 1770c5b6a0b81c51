import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import type { Experiment } from '../src/lib/shell/experiments.ts';
import { signedIn, type Signed } from './sessions.ts';
import { addPerson, onNewPerson, samplePassword, type Person } from './world.ts';

const experiments = new Map<number, Experiment[]>();

onNewPerson((person) =>
	experiments.set(person.id, [
		{
			id: 'calls',
			title: 'Calls',
			description: 'Call the people in your contacts, with sound and picture, right here.',
			enabled: false,
			user_set: false
		},
		{
			id: 'weekly-digest',
			title: 'Weekly audio digest',
			description: 'Hear your week in five minutes every Friday.',
			enabled: false,
			user_set: false
		}
	])
);

export function publicRecord(person: Person) {
	const {
		password: _password,
		verified: _verified,
		awaits: _awaits,
		tokenSeconds: _seconds,
		...user
	} = person;
	return user;
}

export const users = new Hono<Signed>();

users.get('/api/v1/users/me', signedIn, (c) => c.json(publicRecord(c.get('person'))));

users.get('/api/v1/users/me/experiments', signedIn, (c) =>
	c.json({ experiments: experiments.get(c.get('person').id) })
);

users.patch('/api/v1/users/me/experiments/:id', signedIn, async (c) => {
	const experiment = experiments.get(c.get('person').id)?.find((e) => e.id === c.req.param('id'));
	if (!experiment) return c.json({ detail: 'No such experiment' }, 404);
	experiment.enabled = (await c.req.json()).enabled === true;
	experiment.user_set = true;
	return c.json(experiment);
});

/** A fresh person with sample records for one test, so that tests run side by side. */
users.post('/local/users', async (c) => {
	const details = (await c.req.json().catch(() => ({}))) as Partial<Person>;
	const person = addPerson({
		username: `test-${randomUUID().slice(0, 8)}`,
		password: samplePassword,
		first_name: 'Tess',
		last_name: 'Ting',
		...details
	});
	return c.json({ id: person.id, username: person.username, password: person.password }, 201);
});
