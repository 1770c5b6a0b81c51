import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../auth/auth-state.svelte.ts';
import type { User } from '../auth/user.ts';
import { json, tokenFor } from '../testing.ts';
import { fetchCurrentUser, fetchPeople } from './person-requests.ts';
import { loadProjectAccess, loadTeammateSuggestions, setProjectTeam } from './project-access.ts';
import {
	addProjectMember,
	fetchProjectMembers,
	listProjects,
	removeProjectMember
} from './project-requests.ts';
import {
	createTeam,
	deleteTeam,
	fetchTeam,
	fetchTeams,
	getTeamInvitationLink,
	removeTeamMember,
	sendTeamInvitation,
	updateTeam,
	uploadTeamLogo
} from './team-requests.ts';

/** What the backend answers by path; anything else is refused with 500. */
let answers: Record<string, unknown> = {};
const request = vi.fn<typeof fetch>();

beforeEach(() => {
	vi.stubGlobal('fetch', request);
	request.mockReset();
	request.mockImplementation(async (address) => {
		const body = answers[String(address)];
		return body === undefined ? json({ detail: 'Broken' }, 500) : json(body);
	});
	authStore.signIn({ access_token: tokenFor('anna') });
});

const refuse = (body: unknown, status: number) =>
	request.mockImplementation(async () =>
		typeof body === 'string' ? new Response(body, { status }) : json(body, status)
	);
const sentBody = () => JSON.parse(String(request.mock.lastCall?.[1]?.body));
const png = new File(['x'], 'logo.png', { type: 'image/png' });

test.each<[number, unknown, string, () => Promise<unknown>]>([
	[401, {}, 'Failed to load projects (401)', () => listProjects()],
	[404, {}, 'Project not found', () => fetchProjectMembers(1)],
	[404, { detail: 'Nobody' }, 'Nobody', () => addProjectMember(1, 'x', 'viewer')],
	[404, '<p>', 'Project or user not found', () => addProjectMember(1, 'x', 'viewer')],
	[403, {}, 'Failed to remove project member: 403', () => removeProjectMember(1, 2)],
	[403, { detail: 'Not yours' }, 'Not yours', () => setProjectTeam(1, 2)],
	[409, 'Busy', 'Busy', () => setProjectTeam(1, 2)],
	[500, '', 'Failed to update project team', () => setProjectTeam(1, 2)],
	[404, {}, 'Failed to fetch people: 404', () => fetchPeople()],
	[401, {}, 'Authentication required', () => fetchTeam(1)],
	[404, {}, 'Team not found', () => fetchTeam(1)],
	[413, '', 'That image is too large (5 MB maximum)', () => uploadTeamLogo(1, png)],
	[415, '', 'Failed to upload logo: 415', () => uploadTeamLogo(1, png)],
	[
		422,
		{ detail: 'Taken' },
		'Failed to create team: 422 - {"detail":"Taken"}',
		() => createTeam({ name: 'A', organization_id: 1 })
	],
	[404, {}, 'Team or member not found', () => removeTeamMember(1, 2)],
	[500, '<p>', 'Failed to update team: 500', () => updateTeam(1, { name: 'A' })],
	[409, { detail: 'In it already' }, 'In it already', () => sendTeamInvitation(1, 'x')],
	[409, { detail: 'Stays' }, 'Stays', () => removeProjectMember(1, 2)]
])('a refusal with %d %j says "%s"', async (status, body, message, ask) => {
	// Without a sign-in a 401 isn't retried
	if (status === 401) authStore.clearAuth();
	refuse(body, status);
	await expect(ask()).rejects.toHaveProperty('message', message);
});

test('what only members do is not even sent without a sign-in', async () => {
	authStore.clearAuth();
	for (const ask of [
		() => sendTeamInvitation(1, 'bo@quillora.test'),
		() => getTeamInvitationLink(1),
		() => updateTeam(1, { name: 'A' }),
		() => deleteTeam(1),
		() => removeTeamMember(1, 2)
	])
		await expect(ask()).rejects.toThrow('Authentication required');
	expect(request).not.toHaveBeenCalled();
	expect(await fetchTeams()).toEqual([]);
});

test.each([
	[42, { user_id: 42, role: 'editor' }],
	['42', { email: '42', role: 'editor' }],
	[' bo@quillora.test ', { email: 'bo@quillora.test', role: 'editor' }]
])('adding %j to a project sends %j, and a silent yes is a yes', async (who, body) => {
	request.mockResolvedValue(new Response(null, { status: 204 }));
	await addProjectMember(1, who, 'editor');
	expect(sentBody()).toEqual(body);
});

test.each([[[{ id: 1 }]], [{ projects: [{ id: 1 }] }]])('projects in %j', async (answer) => {
	answers = { '/api/v1/projects?include_archived=true': answer, '/api/v1/projects': {} };
	expect(await listProjects(true)).toEqual([{ id: 1 }]);
	expect(await listProjects()).toEqual([]);
});

test('a project shows who has access even when its team cannot be read', async () => {
	const info = { team_id: 3, team_shared: true, members: [{ user_id: 1, role: 'owner' }] };
	answers = { '/api/v1/projects/1/members': info };
	expect(await loadProjectAccess(1)).toEqual({ info, members: info.members, teamRoster: [] });
	answers['/api/v1/teams/3/members'] = { members: [{ user_id: 2 }] };
	expect((await loadProjectAccess(1)).teamRoster).toEqual([{ user_id: 2 }]);
});

test('teammates are suggested once each, but not the user', async () => {
	const teams = [{ id: 1 }, { id: 2 }, { id: 3 }];
	answers = {
		'/api/v1/teams/': teams,
		'/api/v1/teams/1/members': {
			members: [
				{ email: 'me@quillora.test', username: 'me' },
				{ email: ' bo@quillora.test ', username: 'bo' },
				{ email: null, username: 'ghost' }
			]
		},
		'/api/v1/teams/3/members': [
			{ email: 'bo@quillora.test', username: 'other' },
			{ email: 'Me@quillora.test' }
		]
	};
	expect(await loadTeammateSuggestions('me@quillora.test')).toEqual({
		teams,
		suggestions: [
			{ email: 'bo@quillora.test', label: 'bo' },
			{ email: 'Me@quillora.test', label: 'Me@quillora.test' }
		]
	});
});

test.each([
	[{ organizations: [{ id: 7 }] }, 7],
	[{ organizations: [{ id: 7 }], primary_organization_id: 3 }, 3],
	[{ organizations: [] }, undefined]
])('the organisation of %j', async (user, organisation) => {
	answers = { '/api/v1/users/me': user };
	const found = (await fetchCurrentUser()) as User;
	expect(found.primary_organization_id).toBe(organisation);
});
