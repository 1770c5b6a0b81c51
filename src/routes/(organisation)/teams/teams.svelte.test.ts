import { expect, test, vi } from 'vitest';
import { ApiError } from '#lib/api/refusal.ts';
import type { Team, TeamRoster } from '#lib/organisation/team.ts';
import { CreateTeamControl } from './create-team-control.svelte.ts';
import { getOrganizationId } from './organisation-of.ts';
import { TeamCards } from './team-cards.svelte.ts';

const team = (id: number, name: string, description?: string) =>
	({ id, name, description }) as Team;
const settle = () => new Promise((resolve) => setTimeout(resolve));

test.each([
	[{ primary_organization_id: 3, organizations: [{ id: 7 }] }, 3],
	[{ organizations: [{ id: 7 }], organization_id: 9 }, 7],
	[{ organizations: [], organization_id: 9 }, 9],
	[{}, undefined],
	[[] as [], undefined],
	[undefined, undefined]
])('the organisation of %j is %s', (user, id) => {
	expect(getOrganizationId(user)).toBe(id);
});

test('the search looks at what the cards say', async () => {
	const cards = new TeamCards(async (id) => {
		if (id === 2) throw new Error('HTTP 500');
		return { members: [], member_count: id === 3 ? 0 : 5 };
	});
	void cards.load(
		Promise.resolve([team(1, 'Design', 'All we draw'), team(2, 'Sales'), team(3, 'All hands')])
	);
	await settle();
	expect(cards.shown.map(({ members }) => members)).toEqual([5, undefined, 1]);
	const found = (search: string) => {
		cards.search = search;
		return cards.shown.map(({ id }) => id);
	};
	expect(found('  ')).toEqual([1, 2, 3]);
	expect(found('ALL')).toEqual([1, 3]);
	expect(found('available')).toEqual([2, 3]);
	expect(found(' h')).toEqual([3]);
});

test('a new team stays, whatever was asked for before it', async () => {
	const counts: PromiseWithResolvers<TeamRoster>[] = [];
	const cards = new TeamCards(() => {
		counts.push(Promise.withResolvers());
		return counts.at(-1)!.promise;
	});
	const names = () => cards.shown.map(({ name }) => name);
	const answer = () => Promise.withResolvers<Team[]>();
	const [older, latest] = [answer(), answer()];
	await cards.load(Promise.resolve([team(1, 'Design')]));
	void cards.load(older.promise);
	const reload = cards.load(latest.promise);
	cards.add(team(2, 'New'));
	const [slow, ...later] = counts;
	for (const count of later) count.resolve({ members: [], member_count: 2 });
	await settle();
	expect(names()).toEqual(['New', 'Design']);
	slow!.resolve({ members: [], member_count: 2 });
	await settle();
	expect(names()).toEqual(['New', 'Design']);

	latest.resolve([team(1, 'Design')]);
	await reload;
	older.resolve([]);
	await settle();
	for (const count of counts) count.resolve({ members: [], member_count: 2 });
	await settle();
	expect(names()).toEqual(['New', 'Design']);
});

test.each([
	[
		new ApiError('Failed to create team: 422 - {"detail":"Taken"}', 422, { detail: 'Taken' }),
		'Taken'
	],
	[new ApiError('Organization not found', 404, { detail: 'No such thing' }), 'Please try again.'],
	[new TypeError('Failed to fetch'), 'Please try again.']
])('a refused creation keeps what was typed: %s', async (failure, reason) => {
	const alert = vi.fn();
	vi.stubGlobal('alert', alert);
	const readTeams = vi.fn().mockResolvedValue([]);
	const createTeam = vi.fn().mockRejectedValue(failure);
	let control!: CreateTeamControl;
	$effect.root(() => {
		control = new CreateTeamControl('test', vi.fn(), {
			createTeam,
			readTeams,
			uploadTeamLogo: vi.fn()
		});
	});
	control.form.open = true;
	control.form.fields.name = ' Design ';
	await control.create(Promise.resolve(undefined));
	expect(createTeam).not.toHaveBeenCalled();
	await control.create(Promise.resolve(7));
	expect(createTeam).toHaveBeenCalledWith({ name: 'Design', organization_id: 7 });
	expect(alert).toHaveBeenLastCalledWith(`Failed to create team: ${reason}`);
	expect(control).toMatchObject({ dialog: 'create', creating: false });
	expect(control.form.fields.name).toBe(' Design ');
});
