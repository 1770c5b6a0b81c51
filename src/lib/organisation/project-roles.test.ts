import { expect, test } from 'vitest';
import { effectiveRole, peopleWithAccess } from './project-roles.ts';
import type { ProjectMember, ProjectRole } from './project.ts';

const members: ProjectMember[] = [
	{ user_id: 1, role: 'owner' },
	{ user_id: 2, role: 'viewer' }
];

test.each<[string, number | string | undefined, ProjectRole, ProjectRole]>([
	['the owner', 1, 'owner', 'owner'],
	['somebody with an entry of their own', 2, 'viewer', 'viewer'],
	['somebody known by the id in a token', '2', 'viewer', 'viewer'],
	['anybody else', 3, 'viewer', 'editor'],
	['somebody unknown', undefined, 'viewer', 'editor']
])('%s of a project, and of one shared with the team', (_, userId, alone, shared) => {
	expect(effectiveRole({ members, team_shared: false }, userId)).toBe(alone);
	expect(effectiveRole({ members, team_shared: true }, userId)).toBe(shared);
	expect(effectiveRole({ team_shared: true }, userId)).toBe('editor');
});

test('who is a member and in the team counts once', () => {
	expect(peopleWithAccess(members, [])).toBe(2);
	expect(peopleWithAccess(members, [{ user_id: 2 }, { user_id: 3 }])).toBe(3);
});
