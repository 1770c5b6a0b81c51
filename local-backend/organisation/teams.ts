import { Hono } from 'hono';
import type { Team } from '../../src/lib/organisation/team.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { onNewPerson, Table, type Person } from '../world.ts';

export const teamTable = new Table<Team & { member_ids: number[] }>('teams');

export const teamsOf = (person: Person) =>
	teamTable.list((team) => team.member_ids.includes(person.id));

onNewPerson((person) => {
	const now = new Date().toISOString();
	for (const name of ['Design', 'Client work'])
		teamTable.add({
			name,
			created_by_user_id: person.id,
			created_at: now,
			updated_at: now,
			member_ids: [person.id]
		});
});

export const teams = new Hono<Signed>();

teams.get('/api/v1/teams', signedIn, (c) =>
	c.json(teamsOf(c.get('person')).map(({ member_ids: _members, ...team }) => team))
);
