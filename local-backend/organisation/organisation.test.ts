// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { backend } from '../app.ts';
import { ask, freshPerson, signIn } from '../test-person.ts';

type Fresh = Awaited<ReturnType<typeof freshPerson>>;

/** Somebody of the same organisation who is in none of its teams. */
const newcomer = ({ organizations }: Fresh) => freshPerson({ organizations });

/**
 * Signs in the first of the fresh person's colleagues and returns an `ask` bound to that session.
 * The tests use this person as somebody who reaches the shared project through its team, without
 * an entry of their own.
 */
async function asColleague({ colleagues }: Fresh) {
	const { id, username } = colleagues[0]!;
	const { token } = await signIn(username, 'Quillora1');
	return {
		id,
		username,
		ask: (method: string, path: string, body?: unknown) => ask(method, path, body, token)
	};
}

/**
 * Just the one method, so the helpers below take a fresh person as well as what asColleague
 * returns.
 */
type Asker = Pick<Fresh, 'ask'>;
/**
 * The `ask` taken from the person hides the imported one, so the request goes out in that person's
 * name.
 */
const read = async ({ ask }: Asker, path: string) => (await ask('GET', `/api/v1/${path}`)).body;
const status = async ({ ask }: Asker, method: string, path: string, body?: unknown) =>
	(await ask(method, `/api/v1/${path}`, body)).status;
/**
 * Gives undefined when the person's list lacks the project, which `seen` further down turns into a
 * 0. Archived projects are missing from that list too.
 */
const projectNamed = async (person: Asker, name: string) =>
	(await read(person, 'projects')).projects.find((p: { name: string }) => p.name === name);

// The invitation test replaces Date. Restoring it here also works when that test fails halfway, so
// later tests don't run on a shifted clock.
afterEach(() => vi.useRealTimers());

test('what somebody may do with a project follows from their role', async () => {
	const owner = await freshPerson();
	const [viewer, editor, outsider] = [
		await newcomer(owner),
		await newcomer(owner),
		await newcomer(owner)
	];
	const teammate = await asColleague(owner);
	// Each new organisation starts with this project, shared with the founder's first team. That
	// is why the teammate can edit it without being added.
	const { id, team_id } = await projectNamed(owner, 'Holm Coffee website');
	// Both are new entries, hence 201; giving a role to somebody who has one already answers 200.
	for (const [person, role] of [
		[viewer, 'viewer'],
		[editor, 'editor']
	] as const)
		expect(
			await status(owner, 'POST', `projects/${id}/members`, { email: person.email, role })
		).toBe(201);

	const project = `projects/${id}`;
	const task = { title: 'Find a plumber', priority: 'low', project_id: id };
	// The rows run from top to bottom against one project, so a row must not spoil the next. The
	// refused ones change nothing, because the role is checked before anything is written.
	// Somebody with an entry of their own may read the roster of the shared team, yet gets 404 for
	// the team itself.
	const doings: [string, string, object | undefined, (number | string)[]][] = [
		//                                                   viewer editor teammate outsider
		['GET', project, undefined, [200, 200, 200, 404]],
		['GET', `${project}/members`, undefined, [200, 200, 200, 404]],
		['GET', `${project}/atoms`, undefined, [200, 200, 200, 404]],
		['GET', `${project}/meeting-impacts`, undefined, [200, 200, 200, 404]],
		['GET', `teams/${team_id}/members`, undefined, [200, 200, 200, 404]],
		['GET', `teams/${team_id}`, undefined, [404, 404, 200, 404]],
		['PATCH', project, { description: 'By the river' }, [403, 200, 200, 404]],
		['POST', 'tasks/', task, [403, 201, 201, 404]],
		['PATCH', project, { team_id: null }, [403, 403, 403, 404]],
		['PATCH', `${project}/members/${viewer.id}`, { role: 'editor' }, [403, 403, 403, 404]],
		['DELETE', `${project}/members/${editor.id}`, undefined, [403, 403, 403, 404]],
		['POST', `${project}/members`, { email: owner.email, role: 'viewer' }, [403, 403, 403, 404]],
		['DELETE', project, undefined, [403, 403, 403, 404]],
		['POST', `${project}/restore`, undefined, [403, 403, 403, 404]]
	];
	for (const [method, path, body, expected] of doings) {
		const answers = [];
		// The order has to match the four columns of the table.
		for (const person of [viewer, editor, teammate, outsider])
			answers.push(await status(person, method, path, body));
		// Method and path stand on both sides so that a failure names its row.
		expect([method, path, ...answers]).toEqual([method, path, ...expected]);
	}

	// The owner's own entry stands, and a role given to a teammate counts before the team
	expect(await status(owner, 'DELETE', `${project}/members/${owner.id}`)).toBe(409);
	// The owner is on the members list already, so this counts as changing an existing entry, and
	// the owner's can't be changed.
	expect(
		await status(owner, 'POST', `${project}/members`, { user_id: owner.id, role: 'viewer' })
	).toBe(409);
	await owner.ask('POST', `/api/v1/${project}/members`, { user_id: teammate.id, role: 'viewer' });
	// Through the team this person was an editor. The entry as viewer is found first and ranks
	// below editor, so the same kind of change that gave 200 in the table now gives 403.
	expect(await status(teammate, 'PATCH', project, { name: 'Mine' })).toBe(403);
	expect(
		await status(owner, 'POST', `${project}/members`, { email: 'no@body.test', role: 'viewer' })
	).toBe(404);
});

test('sharing a project opens what is filed under it, in search too, until it ends', async () => {
	const owner = await freshPerson();
	const teammate = await asColleague(owner);
	const { id, team_id } = await projectNamed(owner, 'Holm Coffee website');
	await owner.ask('POST', '/api/v1/tasks/', { title: 'Zebra stripes', project_id: id });
	const { body: poster } = await owner.ask('POST', '/api/v1/tasks/', {
		title: 'Old poster',
		project_id: id
	});
	// A deleted task must leave the count and the list in step. Both are built from the same
	// filtered rows, and they are compared for two readers because what is listed depends on who
	// reads.
	await teammate.ask('DELETE', `/api/v1/tasks/${poster.id}`);
	for (const person of [owner, teammate])
		expect((await read(person, `projects/${id}`)).task_count).toBe(
			(await read(person, `projects/${id}/tasks`)).length
		);

	// Five numbers in a fixed order: task, meeting, document, atom, and whether the project is in
	// the teammate's list. The expectations below go by position.
	const seen = async () => [
		(await read(teammate, 'search?q=zebra')).total_results,
		(await read(teammate, 'search?q=relaunch&type_filter=meeting')).total_results,
		(await read(teammate, 'search?q=guests&type_filter=document')).total_results,
		(await read(teammate, 'search?q=friday+note&type_filter=atom')).total_results,
		(await projectNamed(teammate, 'Holm Coffee website')) ? 1 : 0
	];
	// The parameter hides the outer `team_id`; null ends the sharing.
	const share = (team_id: number | null) =>
		owner.ask('PATCH', `/api/v1/projects/${id}`, { team_id });

	expect(await seen()).toEqual([1, 1, 1, 1, 1]);
	await share(null);
	// The kickoff belongs to the team itself
	expect(await seen()).toEqual([0, 1, 0, 0, 0]);
	// The id was read before the sharing ended, as the project itself now holds null.
	await share(team_id);
	expect(await seen()).toEqual([1, 1, 1, 1, 1]);
	expect(await status(owner, 'DELETE', `teams/${team_id}`)).toBe(200);
	// The meeting goes as well this time, since the team it belonged to no longer exists.
	expect(await seen()).toEqual([0, 0, 0, 0, 0]);
	// Deleting a team doesn't rewrite the project's row. The team is looked up on reading, isn't
	// found, and is reported as null.
	expect(await read(owner, `projects/${id}/members`)).toMatchObject({
		team_id: null,
		team_shared: false
	});
});

test('an archived project hides, takes nothing new, and returns as it was', async () => {
	const owner = await freshPerson();
	// This one starts as 'on_hold'. A restore that fell back to 'active' would therefore show up
	// in the comparison with `before`.
	const { id } = await projectNamed(owner, 'Printed menus');
	const listed = async (query: string) =>
		(await read(owner, `projects${query}`)).projects.some((p: { id: number }) => p.id === id);
	const before = await read(owner, `projects/${id}`);

	expect(await status(owner, 'DELETE', `projects/${id}`)).toBe(200);
	// Archiving twice must change nothing. A second run that saved the status again would store
	// 'archived' as the one to return to, and the restore below would fail.
	expect(await status(owner, 'DELETE', `projects/${id}`)).toBe(200);
	expect(await read(owner, `projects/${id}`)).toMatchObject({
		is_archived: true,
		status: 'archived'
	});
	// The status filter doesn't replace the flag: archived projects are listed when
	// include_archived is true, whatever status is asked for.
	expect([
		await listed(''),
		await listed('?include_archived=true'),
		await listed('?status=archived&include_archived=true')
	]).toEqual([false, true, true]);
	expect(await status(owner, 'PATCH', `projects/${id}`, { status: 'active' })).toBe(409);
	expect(await status(owner, 'POST', 'tasks/', { title: 'Late', project_id: id })).toBe(409);

	await owner.ask('POST', `/api/v1/projects/${id}/restore`);
	// The whole record is compared, times included, so neither archiving nor restoring may touch
	// updated_at.
	expect(await read(owner, `projects/${id}`)).toEqual(before);
	await owner.ask('POST', '/api/v1/tasks/', { title: 'In time', project_id: id });
	expect(await read(owner, `projects/${id}`)).toMatchObject({
		task_count: before.task_count + 1,
		open_task_count: before.open_task_count + 1
	});
	// Tasks come latest first by created_at, so the new one leads.
	expect((await read(owner, `projects/${id}/tasks`))[0].title).toBe('In time');
});

/**
 * Reads the local mailbox of the address and takes the token out of the link in the first mail
 * listed. Encoding keeps characters such as "+" intact in the query.
 */
const tokenFor = async (email: string) => {
	const { body } = await ask('GET', `/local/mail?to=${encodeURIComponent(email)}`);
	return new URL(body[0].link).searchParams.get('token')!;
};
/**
 * Without a session token the request comes from somebody who isn't signed in. The path lies
 * outside /api/v1, so `status` and `read` can't be used for it.
 */
const accept = (body: object, token?: string) =>
	ask('POST', '/teams/accept-invitation', body, token);
const validate = (token: string) => ask('GET', `/teams/invitations/validate?token=${token}`);

test('a mailed invitation makes a member of its address alone, once, and expires', async () => {
	// Date alone is faked. Timers stay real, so whatever waits on them while a request runs still
	// finishes.
	vi.useFakeTimers({ toFake: ['Date'] });
	const owner = await freshPerson();
	const invited = await newcomer(owner);
	const [{ id }] = await read(owner, 'teams');
	const invite = (email: string) =>
		owner.ask('POST', `/api/v1/teams/${id}/invite`, { email, role: 'Admin' });

	expect((await invite(invited.email)).body).toMatchObject({
		email_status: 'sent',
		user_existed: true
	});
	// An invitation by itself gives no membership; that takes accepting it.
	expect(await read(invited, 'teams')).toEqual([]);
	const token = await tokenFor(invited.email);
	expect((await validate(token)).body).toMatchObject({
		team_name: 'Design',
		organization_name: owner.organizations[0]!.name,
		role: 'Admin',
		username: invited.username,
		user_exists: true
	});
	// No session is sent here: the address has an account already, and the token says which.
	expect((await accept({ token })).status).toBe(200);
	expect(await read(invited, 'teams')).toMatchObject([{ id }]);
	// Tries the used token both ways, to accept and to validate. It is called before and after the
	// removal, with different answers expected.
	const again = async () => [(await accept({ token })).status, (await validate(token)).status];
	// The answer may have got lost
	expect(await again()).toEqual([200, 200]);
	expect((await invite(invited.email)).status).toBe(409);
	await owner.ask('DELETE', `/api/v1/teams/${id}/members/${invited.id}`);
	// The used token must not bring back somebody who was removed, so it turns from 200 to 410.
	expect(await again()).toEqual([410, 410]);
	expect(await read(invited, 'teams')).toEqual([]);

	// An address without an account, so accepting has to create one from a username and password.
	const email = `new.${owner.username}@quillora.test`;
	expect((await invite(email)).body.user_existed).toBe(false);
	const fresh = await tokenFor(email);
	const form = { token: fresh, username: `new-${owner.username}`, password: 'all lower' };
	// A blank name, a password of seven characters and a name already taken. The same token still
	// works further down, so a refused form must not use it up.
	for (const wrong of [{ username: ' ' }, { password: 'seven77' }, { username: owner.username }])
		expect((await accept({ ...form, ...wrong })).status).toBe(422);
	const now = Date.now();
	// Eight days are 691,200,000 ms, which is past the invitation's lifetime. Turning the clock
	// back makes the same token work again, so the late attempt must not have spent it either.
	vi.setSystemTime(now + 8 * 24 * 3600_000);
	expect((await accept(form)).status).toBe(410);
	vi.setSystemTime(now);
	expect((await accept(form)).status).toBe(200);
	expect((await accept(form)).status).toBe(200);
	// Repeating the same form is answered like the first time, but another password is a conflict
	// and must not replace the one that was set.
	expect((await accept({ ...form, password: 'another one' })).status).toBe(409);
	const { token: session } = await signIn(email, form.password);
	expect((await ask('GET', '/api/v1/teams/', undefined, session)).body).toMatchObject([{ id }]);
	// A token that was never given out is 404, unlike one that has run out, which is 410.
	expect((await validate('nonsense')).status).toBe(404);
});

test('the link for everybody works again and again, until somebody is removed', async () => {
	const owner = await freshPerson();
	const [{ id }] = await read(owner, 'teams');
	// Asks anew on each call, because the last line of the test expects a different link after a
	// removal.
	const link = async () => (await read(owner, `teams/${id}/invitation-link`)).invitation_link;
	const address = new URL(await link());
	const token = address.searchParams.get('token')!;
	expect(address.pathname).toBe('/teams/accept-invitation');
	expect((await validate(token)).body).toMatchObject({ user_exists: false, role: 'Member' });

	// Two guests show that one use doesn't spend the link. They are signed in, so the token is
	// enough.
	const guests = [await freshPerson(), await freshPerson()];
	for (const guest of guests) {
		expect((await guest.ask('POST', '/teams/accept-invitation', { token })).status).toBe(200);
		// Guests may have teams of their own besides this one, hence a check for containing it and
		// not for equality.
		expect(await read(guest, 'teams')).toContainEqual(expect.objectContaining({ id }));
	}
	// Unlike a mailed token this one names no address, so without a session a username and
	// password are required.
	expect((await accept({ token })).status).toBe(422);
	// A session that isn't valid is refused outright and not taken for a visitor without one.
	expect((await accept({ token }, 'stale')).status).toBe(401);
	const username = `guest-${owner.username}`;
	expect((await accept({ token, username, password: 'eight888' })).status).toBe(200);
	// The same name with the same password counts as a repeat of the first request; with another
	// password, below, the name is simply taken.
	expect((await accept({ token, username, password: 'eight888' })).status).toBe(200);
	expect((await accept({ token, username, password: 'eight999' })).status).toBe(422);
	expect((await signIn(username, 'eight888')).status).toBe(200);

	expect(await status(owner, 'DELETE', `teams/${id}/members/${guests[0]!.id}`)).toBe(200);
	// Removing a member closes the link for everybody, otherwise the person could walk straight
	// back in with it.
	expect((await guests[0]!.ask('POST', '/teams/accept-invitation', { token })).status).toBe(410);
	expect(await link()).not.toContain(token);
});

test('a team is everybody’s to edit, and its creator’s to delete', async () => {
	const owner = await freshPerson();
	// The teammate is in the team, while the outsider shares just the organisation, which isn't
	// enough to see the team.
	const [teammate, outsider] = [await asColleague(owner), await newcomer(owner)];
	const organization_id = owner.organizations[0]!.id;
	const stranger = await freshPerson();
	const create = (person: Asker) =>
		person.ask('POST', '/api/v1/teams/', { name: 'Photo', organization_id });
	// The organisation is not the stranger's, and the answer is the same 404 as for one that
	// doesn't exist.
	expect((await create(stranger)).status).toBe(404);
	expect((await create(owner)).body).toMatchObject({ name: 'Photo', meeting_count: 0 });

	const [{ id }] = await read(owner, 'teams');
	expect((await read(owner, `teams/${id}/members`)).member_count).toBe(3);
	// The name is fine and the address isn't. The body is checked as a whole before it is applied,
	// so the name stays unchanged too.
	const change = { name: 'Drawing', logo_url: 'javascript:alert(1)' };
	expect(await status(teammate, 'PUT', `teams/${id}`, change)).toBe(422);
	expect(await status(teammate, 'PUT', `teams/${id}`, { name: 'Drawing' })).toBe(200);
	expect(await status(outsider, 'PUT', `teams/${id}`, { name: 'Ours' })).toBe(404);
	// 403 and not 404, as the teammate does see the team but didn't create it.
	expect(await status(teammate, 'DELETE', `teams/${id}`)).toBe(403);
	expect(await status(owner, 'DELETE', `teams/${id}`)).toBe(200);
	expect((await read(teammate, 'teams')).map((team: { name: string }) => team.name)).toEqual([
		'Client work'
	]);
});

test('a logo is seen by whoever knows its address, and gone once it is removed', async () => {
	const owner = await freshPerson();
	// The upload sends a form through the backend directly, so it needs the session token itself
	// for its header.
	const { token } = await signIn(owner.username, owner.password);
	const [{ id }] = await read(owner, 'teams');
	// No Content-Type is set by hand: the form supplies it together with the boundary that
	// separates its parts.
	const upload = async (type: string, size = 4) => {
		const form = new FormData();
		form.set('file', new File([new Uint8Array(size)], 'logo', { type }));
		return backend.request(`/api/v1/teams/${id}/logo`, {
			method: 'POST',
			headers: { Authorization: `Bearer ${token}` },
			body: form
		});
	};
	expect((await upload('application/pdf')).status).toBe(415);
	// One byte over the limit of 5,242,880.
	expect((await upload('image/png', 5 * 1024 * 1024 + 1)).status).toBe(413);
	const { logo_url } = JSON.parse(await (await upload('image/png')).text());
	// Fetched without a session, as an image element in a page would do it.
	const picture = await backend.request(logo_url);
	expect([picture.headers.get('Content-Type'), (await picture.bytes()).length]).toEqual([
		'image/png',
		4
	]);
	await owner.ask('DELETE', `/api/v1/teams/${id}/logo`);
	expect((await backend.request(logo_url)).status).toBe(404);
	expect((await read(owner, `teams/${id}`)).logo_url).toBeNull();
});

test('contacts are one’s own, and their links go with them', async () => {
	const [owner, other] = [await freshPerson(), await freshPerson()];
	// The spaces around the name are there to be trimmed; the other fields must come back as they
	// were sent.
	const input = { name: ' Nora Lind ', email: 'nora@lind.test', phone: null, notes: 'Baker' };
	const { body: nora } = await owner.ask('POST', '/api/v1/contacts', input);
	expect(nora).toMatchObject({ ...input, name: 'Nora Lind', created_by: owner.username });
	// The word is found in the notes, and in spite of its capital letter.
	expect(await read(owner, 'contacts?q=baker')).toEqual([nora]);

	const path = `contacts/${nora.id}`;
	const link = { target_type: 'decision', target_id: 7, relationship_type: 'took it' };
	await owner.ask('POST', `/api/v1/${path}/links`, link);
	expect(await read(owner, `${path}/links`)).toMatchObject([link]);
	// The PATCH carries a valid body, so the 404 can't be confused with a refusal of the input.
	for (const [method, where] of [
		['GET', path],
		['GET', `${path}/links`],
		['PATCH', path],
		['DELETE', path]
	] as const)
		expect(await status(other, method, where, method === 'PATCH' ? input : undefined)).toBe(404);

	expect(await status(owner, 'PATCH', path, { ...input, name: ' ' })).toBe(422);
	const changed = await owner.ask('PATCH', `/api/v1/${path}`, { ...input, notes: null });
	expect(changed.body).toMatchObject({ notes: null, email: input.email });
	expect(await status(owner, 'DELETE', path)).toBe(204);
	expect(await status(owner, 'GET', path)).toBe(404);
});

test('people are those of one’s own organisation', async () => {
	const [owner, stranger] = [await freshPerson(), await freshPerson()];
	const people = (await read(owner, 'organizations/people/')) as { id: number }[];
	// The person asking is one of the three.
	expect(people).toHaveLength(3);
	expect(people).toContainEqual(
		expect.objectContaining({ id: owner.id, full_name: 'Tess Ting', email: owner.email })
	);
	expect(people.map(({ id }) => id)).not.toContain(stranger.id);
});
