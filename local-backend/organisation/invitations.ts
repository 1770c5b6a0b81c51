import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	InvitationReceipt,
	TeamInvitation,
	TeamInvitationLink,
	TeamRole
} from '../../src/lib/organisation/team.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { hashed, matches } from '../accounts/password.ts';
import { sendMail } from '../mail.ts';
import { bodyOf, refuse } from '../request.ts';
import { addPerson, fullName, organisations, personNamed, Table, type Person } from '../world.ts';
import { isMember, joinTeam, teamOf, teamTable, type TeamRow } from './teams.ts';

const DAY = 24 * 3600_000;
const LIFETIME = { mailed: 7 * DAY, 'for everybody': 30 * DAY };

type Invitation = {
	id: number;
	token: string;
	team_id: number;
	role: TeamRole;
	/** Null in the link for everybody, which works again and again */
	email: string | null;
	until: number;
	used: boolean;
};

const invitationTable = new Table<Invitation>('team_invitations');

const isOpen = ({ used, until }: Invitation) => !used && until > Date.now();

function invite(team: TeamRow, email: string | null, role: TeamRole): Invitation {
	const lifetime = LIFETIME[email === null ? 'for everybody' : 'mailed'];
	return invitationTable.add({
		token: randomBytes(24).toString('base64url'),
		team_id: team.id,
		role,
		email,
		until: Date.now() + lifetime,
		used: false
	});
}

/** All of a team's, or only its link for everybody. */
export function closeInvitations(team: TeamRow, which?: 'for everybody') {
	for (const invitation of invitationTable.list(({ team_id }) => team_id === team.id))
		if (!which || invitation.email === null) invitation.used = true;
}

const acceptAddress = ({ token }: Invitation) => `/teams/accept-invitation?token=${token}`;

export const invitations = new Hono<Signed>();

const inviteBody = v.object({
	email: v.pipe(v.string(), v.trim(), v.email('This is not a valid email address')),
	role: v.optional(v.picklist(['Member', 'Admin']), 'Member')
});

invitations.post('/api/v1/teams/:id/invite', signedIn, async (c) => {
	const team = teamOf(c.get('person'), c.req.param('id'));
	const { email, role } = await bodyOf(c, inviteBody);
	const invited = personNamed(email);
	if (invited && isMember(invited, team)) refuse(409, `${email} is in this team already`);
	const inviter = fullName(c.get('person'));
	sendMail(
		email,
		`${inviter} invites you to ${team.name}`,
		acceptAddress(invite(team, email, role))
	);
	return c.json({
		message: `Invitation sent to ${email}`,
		email_status: 'sent',
		user_existed: hasAccount(invited)
	} satisfies InvitationReceipt);
});

invitations.get('/api/v1/teams/:id/invitation-link', signedIn, (c) => {
	const team = teamOf(c.get('person'), c.req.param('id'));
	const current = invitationTable.list(
		(invitation) =>
			invitation.team_id === team.id && invitation.email === null && isOpen(invitation)
	)[0];
	const invitation = current ?? invite(team, null, 'Member');
	invitation.until = Date.now() + LIFETIME['for everybody'];
	return c.json({
		invitation_link: new URL(c.req.url).origin + acceptAddress(invitation)
	} satisfies TeamInvitationLink);
});

/** An account that was begun for somebody but never finished is none yet. */
const hasAccount = (person: Person | undefined): person is Person =>
	person !== undefined && person.awaits === undefined;

/** Whoever never heard that it worked may try again, until they leave the team. */
function hasJoined({ email }: Invitation, team: TeamRow): boolean {
	const invited = email === null ? undefined : personNamed(email);
	return hasAccount(invited) && isMember(invited, team);
}

function invitationWith(token: string | undefined): { invitation: Invitation; team: TeamRow } {
	const invitation = invitationTable.list((row) => row.token === token)[0];
	if (!invitation) return refuse(404, 'Invitation not found');
	const team = teamTable.get(invitation.team_id);
	if (!team) return refuse(410, 'This team no longer exists.');
	if (!isOpen(invitation) && !hasJoined(invitation, team))
		return refuse(410, 'This invitation has expired or has already been used.');
	return { invitation, team };
}

invitations.get('/teams/invitations/validate', (c) => {
	const { invitation, team } = invitationWith(c.req.query('token'));
	const { email, role, until } = invitation;
	const invited = email === null ? undefined : personNamed(email);
	return c.json({
		team_name: team.name,
		organization_name: organisations.get(team.organization_id)?.name,
		role,
		...(email !== null && { email }),
		...(hasAccount(invited) && { username: invited.username }),
		user_exists: hasAccount(invited),
		expires_at: new Date(until).toISOString()
	} satisfies TeamInvitation);
});

const acceptBody = v.object({
	token: v.string(),
	username: v.optional(v.string(), ''),
	password: v.optional(v.string(), ''),
	first_name: v.optional(v.string(), ''),
	last_name: v.optional(v.string(), '')
});

type Acceptance = v.InferOutput<typeof acceptBody>;

/** An account of one's own, as the invitation's page asks for it. */
function openAccount(invitation: Invitation, team: TeamRow, form: Acceptance): Person {
	const begun = invitation.email === null ? undefined : personNamed(invitation.email);
	const username = form.username.trim();
	if (!username || !form.password) refuse(422, 'Username and password are required');
	if (form.password.length < 8) refuse(422, 'Password must be at least 8 characters long');
	if ((personNamed(username) ?? begun) !== begun)
		refuse(422, 'That username is taken. Choose another.');
	const details = {
		username,
		first_name: form.first_name.trim(),
		last_name: form.last_name.trim(),
		// Whoever followed the mailed link reads mail at this address
		verified: true
	};
	if (begun)
		return Object.assign(begun, details, { password: hashed(form.password), awaits: undefined });
	return addPerson({
		...details,
		password: form.password,
		email: invitation.email ?? undefined,
		organizations: [{ ...organisations.get(team.organization_id)! }],
		onboarding_completed: false,
		has_captured_before: false,
		flow_tutorial_completed: false
	});
}

/** Somebody whose account was opened with the link for everybody, without their hearing of it */
async function repeating({ username, password }: Acceptance, team: TeamRow) {
	const person = username.trim() ? personNamed(username) : undefined;
	const isSame = hasAccount(person) && isMember(person, team);
	return isSame && (await matches(password, person.password)) ? person : undefined;
}

invitations.post('/teams/accept-invitation', async (c) => {
	const form = await bodyOf(c, acceptBody);
	const { invitation, team } = invitationWith(form.token);
	let person = invitation.email === null ? undefined : personNamed(invitation.email);
	if (invitation.email === null && c.req.header('Authorization')) {
		await signedIn(c, async () => {});
		person = c.get('person');
	}
	person ??= await repeating(form, team);
	if (!hasAccount(person)) person = openAccount(invitation, team, form);
	else if (form.password && !(await matches(form.password, person.password)))
		refuse(409, 'You have an account already. Sign in, and open this invitation again.');
	joinTeam(team, person, invitation.role);
	for (const mailed of invitationTable.list(({ team_id }) => team_id === team.id))
		if (mailed.email !== null && personNamed(mailed.email) === person) mailed.used = true;
	return c.json({ team_id: team.id });
});
