/*
 * Serves projects, their members and what is filed under them over HTTP. Handlers for a single
 * project first pass through projectFor, which looks the project up and refuses with 404 or 403,
 * and then work on the row it returns. That row is changed in place, so checks have to come before
 * the first assignment. Answers are built afresh for the person asking, since their counts depend
 * on the reader.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { ProjectMember } from '../../src/lib/organisation/project.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { fullName, people, personNamed } from '../world.ts';
import { contentOf, projectRecord } from './project-content.ts';
import { signalsFor } from './project-signals.ts';
import {
	addProject,
	archive,
	openProjectFor,
	projectFor,
	projectsOf,
	restore,
	teamOfProject,
	type ProjectRow
} from './projects.ts';
import { teamOf } from './teams.ts';

export const projects = new Hono<Signed>();

projects.get('/api/v1/projects', signedIn, (c) => {
	const { status, include_archived } = c.req.query();
	const person = c.get('person');
	// Asking for status=archived alone finds nothing, because archived projects also need
	// include_archived=true. The filter makes a new array, so reversing it below leaves the
	// table's order alone.
	const found = projectsOf(person).filter(
		(project) =>
			(!status || project.status === status) &&
			(include_archived === 'true' || !project.is_archived)
	);
	return c.json({ projects: found.reverse().map((project) => projectRecord(project, person)) });
});

const name = filled('A project needs a name');
/**
 * Null clears the field, while leaving it out keeps what is there, or the default for a new
 * project.
 */
const description = v.optional(v.nullable(v.string()));
const color = v.optional(v.nullable(v.pipe(v.string(), v.hexColor())));

projects.post('/api/v1/projects', signedIn, async (c) => {
	const person = c.get('person');
	const input = await bodyOf(c, v.object({ name, description, color }));
	return c.json(projectRecord(addProject(person, input), person), 201);
});

projects.get('/api/v1/projects/:id', signedIn, (c) => {
	const person = c.get('person');
	return c.json(projectRecord(projectFor(person, c.req.param('id')), person));
});

/**
 * 'archived' is missing on purpose from the choices: that status has to change together with
 * is_archived, which the delete and restore routes do.
 */
const changes = v.object({
	name: v.optional(name),
	description,
	color,
	status: v.optional(v.picklist(['active', 'on_hold', 'completed'])),
	team_id: v.optional(v.nullable(v.number()))
});

projects.patch('/api/v1/projects/:id', signedIn, async (c) => {
	const person = c.get('person');
	const project = projectFor(person, c.req.param('id'), 'editor');
	const { team_id, ...details } = await bodyOf(c, changes);
	// Null is a real value here and ends the sharing, so the test is for undefined. An editor may
	// change the details, but sharing takes the owner.
	if (team_id !== undefined) projectFor(person, project.id, 'owner');
	// Nobody shares with a team they don't belong to
	if (team_id != null && team_id !== project.team_id) teamOf(person, team_id);
	// Skipped when sharing is the sole change, so an archived project can still be shared or
	// withdrawn.
	if (Object.keys(details).length) openProjectFor(person, project.id);
	// A `team_id` that wasn't sent is left out, as Object.assign would otherwise write undefined
	// over the stored one.
	Object.assign(project, details, team_id === undefined ? {} : { team_id });
	project.updated_at = new Date().toISOString();
	return c.json(projectRecord(project, person));
});

projects.delete('/api/v1/projects/:id', signedIn, (c) => {
	const person = c.get('person');
	const project = projectFor(person, c.req.param('id'), 'owner');
	archive(project);
	return c.json(projectRecord(project, person));
});

projects.post('/api/v1/projects/:id/restore', signedIn, (c) => {
	const person = c.get('person');
	const project = projectFor(person, c.req.param('id'), 'owner');
	restore(project);
	return c.json(projectRecord(project, person));
});

function memberRecord({ user_id, role }: ProjectRow['members'][number]): ProjectMember {
	// Relies on each entry pointing to an existing person.
	const person = people.get(user_id)!;
	const { username, email = '' } = person;
	return { user_id, role, username, email, full_name: fullName(person) };
}

projects.get('/api/v1/projects/:id/members', signedIn, (c) => {
	const project = projectFor(c.get('person'), c.req.param('id'));
	const team = teamOfProject(project);
	return c.json({
		team_id: team?.id ?? null,
		team_shared: team !== undefined,
		members: project.members.map(memberRecord)
	});
});

const role = v.picklist(['viewer', 'editor']);

/** Somebody who has an entry already keeps its place in the list. */
function setRole(project: ProjectRow, user_id: number, role: 'viewer' | 'editor') {
	const roles = new Map(project.members.map((member) => [member.user_id, member.role]));
	roles.set(user_id, role);
	// This replaces the entries with new objects, so one found earlier is no longer part of the
	// list.
	project.members = [...roles].map(([user_id, role]) => ({ user_id, role }));
}

/** The entry of the path, which is never the owner's. */
function memberOf(project: ProjectRow, id: string) {
	// An id that isn't a number becomes NaN, equals nothing and ends as 404.
	const member = project.members.find(({ user_id }) => user_id === Number(id));
	if (!member) return refuse(404, 'Project member not found');
	if (member.role === 'owner') return refuse(409, 'The owner of a project stays its owner');
	return member;
}

const newMember = v.union([
	v.object({ user_id: v.number(), role }),
	v.object({ email: filled('Name an address'), role })
]);

projects.post('/api/v1/projects/:id/members', signedIn, async (c) => {
	const project = projectFor(c.get('person'), c.req.param('id'), 'owner');
	const input = await bodyOf(c, newMember);
	const person = 'email' in input ? personNamed(input.email) : people.get(input.user_id);
	// An unverified account is answered like an unknown one.
	if (!person?.verified) return refuse(404, 'No Quillora account uses that address');
	const known = project.members.find(({ user_id }) => user_id === person.id);
	// Called for its refusal alone: it stops with 409 if the entry is the owner's.
	if (known) memberOf(project, String(person.id));
	setRole(project, person.id, input.role);
	return c.json(memberRecord({ user_id: person.id, role: input.role }), known ? 200 : 201);
});

projects.patch('/api/v1/projects/:id/members/:user', signedIn, async (c) => {
	const project = projectFor(c.get('person'), c.req.param('id'), 'owner');
	const { user_id } = memberOf(project, c.req.param('user'));
	const input = await bodyOf(c, v.object({ role }));
	setRole(project, user_id, input.role);
	return c.json(memberRecord({ user_id, role: input.role }));
});

projects.delete('/api/v1/projects/:id/members/:user', signedIn, (c) => {
	const project = projectFor(c.get('person'), c.req.param('id'), 'owner');
	const removed = memberOf(project, c.req.param('user'));
	// Compares by identity, which works because `removed` comes from this same array. Somebody in
	// the shared team still gets in as an editor afterwards.
	project.members = project.members.filter((member) => member !== removed);
	return c.json({ user_id: removed.user_id });
});

projects.get('/api/v1/projects/:id/meeting-impacts', signedIn, (c) =>
	c.json({ items: signalsFor(projectFor(c.get('person'), c.req.param('id'))) })
);

// The pattern admits just the four keys of contentOf, which is what makes the `!` hold. A new list
// has to be added in both places.
projects.get('/api/v1/projects/:id/:content{tasks|meetings|documents|atoms}', signedIn, (c) => {
	const person = c.get('person');
	const project = projectFor(person, c.req.param('id'));
	return c.json(contentOf[c.req.param('content')]!(project, person));
});
