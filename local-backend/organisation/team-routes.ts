/*
 * Serves teams, their logos and their members over HTTP. Apart from a superuser's delete and the
 * roster of a shared project, access to a single team goes through teamOf, so membership is what
 * counts. The row it returns is changed in place and sent back through teamRecord. Removing a team
 * or a member also closes invitations, which would otherwise outlive the change.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { Team } from '../../src/lib/organisation/team.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { meetingTable } from '../meetings/meetings.ts';
import { formOf, sentFile } from '../form.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { organisationIds, type Person } from '../world.ts';
import { closeInvitations } from './invitations.ts';
import { dropLogo, keepLogo } from './logos.ts';
import { projectsOf, teamOfProject } from './projects.ts';
import { addTeam, roster, teamOf, teamsOf, teamTable, type TeamRow } from './teams.ts';

/**
 * Leaves the members out, as they have a route of their own, and counts the team's meetings anew
 * on each call.
 */
export function teamRecord({ members: _members, ...team }: TeamRow): Team {
	return { ...team, meeting_count: meetingTable.list((m) => m.team_id === team.id).length };
}

/** Everybody who sees a shared project may know who else does. */
function rosterFor(person: Person, id: string) {
	// Projects that aren't shared give undefined here, hence the `?.`. Without a match teamOf
	// decides, and refuses those outside the team.
	const shared = projectsOf(person).map(teamOfProject);
	return roster(shared.find((team) => team?.id === Number(id)) ?? teamOf(person, id));
}

export const teams = new Hono<Signed>();

teams.get('/api/v1/teams', signedIn, (c) => c.json(teamsOf(c.get('person')).map(teamRecord)));

const name = filled('A team needs a name');
const description = v.optional(v.nullable(v.string()));

teams.post('/api/v1/teams', signedIn, async (c) => {
	const person = c.get('person');
	const input = await bodyOf(c, v.object({ name, description, organization_id: v.number() }));
	if (!organisationIds(person).includes(input.organization_id))
		refuse(404, 'Organization not found');
	return c.json(teamRecord(addTeam(person, input)), 201);
});

teams.get('/api/v1/teams/:id', signedIn, (c) =>
	c.json(teamRecord(teamOf(c.get('person'), c.req.param('id'))))
);

/** A scheme such as "data:" would let one person decide what the others' browsers load. */
const picture = v.pipe(v.string(), v.trim(), v.regex(/^(https?:\/)?\/[^/]/i, 'Not an address'));

teams.put('/api/v1/teams/:id', signedIn, async (c) => {
	const team = teamOf(c.get('person'), c.req.param('id'));
	// A logo address may be a path with one leading slash, but not two, which a browser would read
	// as another host. Null isn't accepted; taking a logo away has its own route.
	const input = v.object({ name, description, logo_url: v.optional(picture) });
	// The body is awaited before anything is assigned, so a refused one leaves the team as it was.
	Object.assign(team, await bodyOf(c, input), { updated_at: new Date().toISOString() });
	return c.json(teamRecord(team));
});

teams.delete('/api/v1/teams/:id', signedIn, (c) => {
	const person = c.get('person');
	// A superuser needn't belong to the team, so the table is asked directly.
	const team = person.is_superuser
		? (teamTable.get(c.req.param('id')) ?? refuse(404, 'Team not found'))
		: teamOf(person, c.req.param('id'));
	if (!person.is_superuser && team.created_by_user_id !== person.id)
		refuse(403, 'Only the person who created this team can delete it.');
	// Logo and invitations go while the team still exists. Projects keep its id but count as
	// unshared once the lookup finds nothing.
	dropLogo(team);
	closeInvitations(team);
	teamTable.remove(team.id);
	return c.json({ id: team.id });
});

const LARGEST_LOGO = 5 * 1024 * 1024;

teams.post('/api/v1/teams/:id/logo', signedIn, async (c) => {
	const team = teamOf(c.get('person'), c.req.param('id'));
	const { file } = await formOf(c, v.object({ file: sentFile('The logo is missing') }));
	// Goes by the type the upload declares, not by its bytes.
	if (!file.type.startsWith('image/')) refuse(415, 'A logo is an image');
	if (file.size > LARGEST_LOGO) refuse(413, 'A logo has 5 MB at most');
	keepLogo(team, file);
	return c.json(teamRecord(team));
});

teams.delete('/api/v1/teams/:id/logo', signedIn, (c) => {
	const team = teamOf(c.get('person'), c.req.param('id'));
	dropLogo(team);
	return c.json(teamRecord(team));
});

teams.get('/api/v1/teams/:id/members', signedIn, (c) => {
	const members = rosterFor(c.get('person'), c.req.param('id'));
	return c.json({ members, member_count: members.length });
});

teams.delete('/api/v1/teams/:id/members/:member', signedIn, (c) => {
	const team = teamOf(c.get('person'), c.req.param('id'));
	const id = Number(c.req.param('member'));
	// With three members, an unknown id leaves three and gives 404, a known one leaves two. A sole
	// member would leave none, which is refused so that no team ends up without anybody to manage
	// it.
	const others = team.members.filter((member) => member.user_id !== id);
	if (others.length === team.members.length) refuse(404, 'Team or member not found');
	if (!others.length) refuse(409, 'The last person in a team can only delete it.');
	team.members = others;
	// Whoever was removed may still hold the link for everybody
	closeInvitations(team, 'for everybody');
	return c.json({ id });
});
