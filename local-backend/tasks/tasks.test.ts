// @vitest-environment node
import { expect, test } from 'vitest';
import type { Task } from '../../src/lib/tasks/task.ts';
import { countByUrgency } from '../../src/lib/tasks/urgency.ts';
import { dayNamed } from '../days.ts';
import { backend } from '../app.ts';
import { ask, freshPerson, signIn } from '../test-person.ts';

const blank = { has_captured_before: false };

type Fresh = Awaited<ReturnType<typeof freshPerson>>;

async function colleague(of: Fresh, index = 0) {
	const { id, username } = of.colleagues[index]!;
	const { token } = await signIn(username, 'Quillora1');
	return {
		id,
		ask: (method: string, path: string, body?: unknown) => ask(method, path, body, token)
	};
}

type Asker = Pick<Fresh, 'ask'>;
const send = async ({ ask }: Asker, method: string, path: string, body?: unknown) =>
	(await ask(method, `/api/v1/${path}`, body)).body;
const status = async ({ ask }: Asker, method: string, path: string, body?: unknown) =>
	(await ask(method, `/api/v1/${path}`, body)).status;
const titles = async (person: Asker, query = '') =>
	(await send(person, 'GET', `tasks/${query}`)).map((task: { title: string }) => task.title);
const add = (person: Asker, title: string, details = {}) =>
	send(person, 'POST', 'tasks/', { title, ...details });
const teamsOf = async (person: Asker) =>
	(await send(person, 'GET', 'teams/')).map((team: { id: number }) => team.id) as number[];

test('lists hold what is one’s own, given to one, or shared', async () => {
	const anna = await freshPerson(blank);
	const lena = await colleague(anna);
	const [design] = await teamsOf(anna);
	const given = await add(anna, 'Given', { team_id: design });
	await add(anna, 'Mine', { flagged: true });
	await send(anna, 'PUT', `tasks/${given.id}`, { assigned_to_user_id: lena.id });
	const done = await add(anna, 'Done', { completed: true });

	expect(await titles(anna)).toEqual(['Done', 'Mine', 'Given']);
	expect(await titles(anna, '?private_only=true&completed=false')).toEqual(['Mine']);
	expect(await titles(anna, `?team_id=${design}`)).toEqual(['Given']);
	expect(await titles(anna, '?flagged=true')).toEqual(['Mine']);
	expect(await titles(lena)).toEqual(['Given']);
	expect(await status(lena, 'PUT', `tasks/${done.id}`, { title: 'Hers' })).toBe(404);

	await send(anna, 'PATCH', `tasks/${given.id}`, { is_archived: true, archive_note: 'No' });
	expect(await titles(lena)).toEqual([]);
	const board = await send(anna, 'GET', 'tasks/dashboard?include_all=true');
	expect(board.all_tasks.map((task: { title: string }) => task.title)).toEqual(['Mine', 'Done']);
});

test('a task moves with its project, its team and whoever gets it', async () => {
	const anna = await freshPerson(blank);
	const lena = await colleague(anna);
	const [design, client] = await teamsOf(anna);
	const { id: project } = await send(anna, 'POST', 'projects', { name: 'Shop' });
	const { id } = await add(anna, 'Paint the door');
	const put = (body: object) => send(anna, 'PUT', `tasks/${id}`, body);

	expect(await put({ assigned_to_user_id: lena.id })).toMatchObject({
		team_id: design,
		assigned_to_name: 'Lena Fischer'
	});
	await send(anna, 'DELETE', `teams/${client}/members/${lena.id}`);
	expect(await put({ team_id: client })).toMatchObject({
		team_name: 'Client work',
		assigned_to_user_id: null
	});

	await send(anna, 'PATCH', `projects/${project}`, { team_id: design });
	expect(await put({ project_id: project })).toMatchObject({
		team_id: design,
		team_inherited_from_project: true
	});
	expect(await status(anna, 'PUT', `tasks/${id}`, { team_id: null })).toBe(409);
	expect(await put({ project_id: null })).toMatchObject({
		team_id: design,
		team_inherited_from_project: false
	});
	expect(await put({ team_id: null })).toMatchObject({ team_id: null, team_name: null });
});

test('the whole record can be sent back with one change, which counts as a person’s', async () => {
	const anna = await freshPerson();
	const tasks = await send(anna, 'GET', 'tasks/');
	const ofAssistant = tasks.find((task: { ai_generated: boolean }) => task.ai_generated);
	const path = `tasks/${ofAssistant.id}`;
	const changed = { ...ofAssistant, title: 'Other', user_id: 1, ai_generated: false };
	expect(await send(anna, 'PUT', path, changed)).toMatchObject({
		title: 'Other',
		user_id: anna.id,
		ai_generated: true,
		priority_set_by_user: false,
		source_trace: ofAssistant.source_trace
	});
	expect(await send(anna, 'PUT', path, { ...ofAssistant, priority: 'low' })).toMatchObject({
		priority: 'low',
		priority_set_by_user: true
	});
	expect(await send(anna, 'PUT', `${path}/toggle-flag`)).toMatchObject({
		flagged: true,
		flagged_set_by_user: true
	});
	expect(await send(anna, 'PATCH', `${path}/toggle-flagged`)).toEqual({ flagged: false });
	expect(await status(anna, 'PUT', path, { due_date: 'soon' })).toBe(422);
});

test('somebody else’s task waits for its owner before it is deleted', async () => {
	const anna = await freshPerson(blank);
	const lena = await colleague(anna);
	const [design] = await teamsOf(anna);
	const { id } = await add(anna, 'Ours', { team_id: design });
	const resolve = (approve: boolean) => `tasks/${id}/deletion-request/resolve?approve=${approve}`;

	expect(await send(lena, 'DELETE', `tasks/${id}`)).toEqual({ id, deletion_requested: true });
	expect([await titles(lena), await titles(anna)]).toEqual([[], ['Ours']]);
	expect((await send(anna, 'GET', 'tasks/'))[0].deletion_requested_by_name).toBe('Lena Fischer');
	expect(await status(lena, 'POST', resolve(true))).toBe(403);
	await send(anna, 'POST', resolve(false));
	expect(await titles(lena)).toEqual(['Ours']);

	await send(lena, 'POST', 'tasks/bulk/delete', { task_ids: [id] });
	await send(anna, 'POST', resolve(true));
	expect(await status(anna, 'GET', `tasks/${id}`)).toBe(404);
});

test('the conversation comes in pages, the newest first, each in the order of time', async () => {
	const anna = await freshPerson(blank);
	const { id } = await add(anna, 'Talk');
	for (let n = 1; n <= 60; n++)
		await send(anna, 'POST', `tasks/${id}/flow`, { type: 'note', content: String(n) });
	const page = async (query: string) => {
		const { flow_items } = await send(anna, 'GET', `tasks/${id}/workflow${query}`);
		const said = flow_items.map((item: { content: string }) => item.content);
		return [said.length, said[0], said.at(-1)];
	};
	expect(await page('')).toEqual([50, '11', '60']);
	expect(await page('?limit=50&offset=50')).toEqual([10, '1', '10']);
	expect(await page('?limit=50&offset=100')).toEqual([0, undefined, undefined]);
});

test('a deleted subtask lifts its own to the top', async () => {
	const anna = await freshPerson(blank);
	const { id } = await add(anna, 'Steps');
	const path = `tasks/${id}/checklist`;
	const parent = await send(anna, 'POST', path, { label: 'One' });
	await send(anna, 'POST', path, { label: 'Two', parent_id: parent.id, status: 'waiting' });
	await send(anna, 'DELETE', `${path}/${parent.id}`);
	const { checklist_items, task } = await send(anna, 'GET', `tasks/${id}/workflow`);
	expect(checklist_items).toMatchObject([{ label: 'Two', parent_id: null }]);
	expect(task.staleness).toBe('waiting');
});

test('a file is read with the sign-in alone, and leaves the conversation when it is removed', async () => {
	const [anna, stranger] = [await freshPerson(blank), await freshPerson(blank)];
	const { id } = await add(anna, 'Files');
	const path = `/api/v1/tasks/${id}/attachments`;
	const { token } = await signIn(anna.username, anna.password);
	const body = new FormData();
	body.set('file', new File(['<svg/>'], 'a.svg', { type: 'image/svg+xml' }));
	const headers = { Authorization: `Bearer ${token}` };
	const sent = await backend.request(path, { method: 'POST', body, headers });
	const file = (await sent.json()) as { id: number; url: string };
	expect(file).toMatchObject({ original_filename: 'a.svg', kind: 'file', size_bytes: 6 });
	expect(await (await backend.request(file.url, { headers })).text()).toBe('<svg/>');
	expect((await backend.request(file.url)).status).toBe(401);
	expect((await stranger.ask('GET', file.url)).status).toBe(404);

	const entry = { type: 'note', content: 'Look', extra_data: { attachments: [file] } };
	const written = await send(anna, 'POST', `tasks/${id}/flow`, entry);
	expect(written.extra_data.attachments).toEqual([file]);
	await anna.ask('DELETE', `${path}/${file.id}`);
	const { flow_items } = await send(anna, 'GET', `tasks/${id}/workflow`);
	expect(flow_items[0].extra_data.attachments).toEqual([]);
});

test('the assistant suggests, drafts and plans; a plan becomes subtasks, once', async () => {
	const anna = await freshPerson(blank);
	const { id } = await add(anna, 'Offer');
	const wish = (message: string) => send(anna, 'POST', `tasks/${id}/assistant-reply`, { message });
	const [advice, mail, plan] = await Promise.all([
		wish('I am stuck'),
		wish('Draft the mail'),
		wish('Make a plan')
	]);
	expect(advice).toMatchObject({ type: 'ai_suggestion', created_by_user_id: null });
	expect(advice.extra_data.pending_actions[0].action_type).toBe('create_subtask');

	const { draft } = mail.extra_data;
	await send(anna, 'POST', `drafts/${draft.draft_id}/edit`, { edited_content: 'Hi' });
	const accepted = await send(anna, 'POST', `drafts/${draft.draft_id}/accept`, {});
	expect(accepted).toMatchObject({ body: 'Hi', status: 'accepted' });

	const path = `tasks/${id}/artifacts`;
	const { artifact_id } = plan.extra_data;
	await send(anna, 'PUT', `${path}/${artifact_id}`, { content: 'Do:\n1. One\n- [ ] Two' });
	const convert = () => send(anna, 'POST', `${path}/${artifact_id}/convert-to-subtasks`, {});
	const labels = (answer: { checklist_items: { label: string }[] }) =>
		answer.checklist_items.map(({ label }) => label);
	expect([labels(await convert()), labels(await convert())]).toEqual([['One', 'Two'], []]);
	const again = await send(anna, 'POST', `${path}/regenerate`, {});
	expect(again.extra_data).toMatchObject({ artifact_id, version: 2, status: 'proposed' });
});

test('what was done today is in its log, its range and the statistics', async () => {
	const anna = await freshPerson(blank);
	const { id } = await add(anna, 'Ship it');
	await send(anna, 'PATCH', `tasks/${id}/toggle-completed`);
	const log = await send(anna, 'GET', 'daily-log');
	expect(log).toMatchObject({ tasks: [{ title: 'Ship it' }], hours: null, closed_at: null });
	const closed = await send(anna, 'POST', 'daily-log/close?hours=7.5');
	expect(closed).toMatchObject({ hours: 7.5, hours_source: 'declared' });
	expect(await status(anna, 'POST', 'daily-log/close?hours=25')).toBe(422);
	const { days } = await send(anna, 'GET', `daily-log/range?start=${log.date}&end=${log.date}`);
	expect(days).toMatchObject([{ date: log.date, is_empty: false, tasks: [{ title: 'Ship it' }] }]);
	const { current_period, trends } = await send(anna, 'GET', 'user/statistics');
	expect([current_period.completed_tasks, trends.completed_tasks_week]).toEqual([1, 1]);
});

test('a new person finds something of everything, and a blank one nothing', async () => {
	const [anna, nobody] = [await freshPerson(), await freshPerson({ ...blank, organizations: [] })];
	const open = await send(anna, 'GET', 'tasks/?completed=false');
	expect(Object.values(countByUrgency(open, new Date())).every((count) => count > 0)).toBe(true);
	const meetings = Map.groupBy(open as Task[], (task) => task.source_trace?.meeting_id);
	meetings.delete(undefined);
	expect(Array.from(meetings.values(), (tasks) => tasks.length).sort()).toEqual([1, 3]);
	const { do_next, quick_tasks, focus_tasks, backlog_counts } = await send(
		anna,
		'GET',
		'tasks/dashboard'
	);
	for (const list of [do_next, quick_tasks, focus_tasks]) expect(list.length).toBeGreaterThan(1);
	expect(backlog_counts).toMatchObject({ future: 1, stale: expect.any(Number) });

	expect(await titles(nobody)).toEqual([]);
	const { current_period, atoms_processed } = await send(nobody, 'GET', 'user/statistics');
	expect([...new Set(Object.values(current_period)), atoms_processed.score]).toEqual([0, 0]);
});

test('an accepted signal carries out its change, and is gone', async () => {
	const anna = await freshPerson();
	const batches = () => send(anna, 'GET', 'signals/batch?domain=tasks');
	const [batch] = await batches();
	expect(batch).toMatchObject({ domain: 'tasks', count: 2 });
	const [completing] = batch.signals;
	expect(completing.applies_change).toBe(true);
	const before = await titles(anna, '?completed=true');
	await send(anna, 'POST', `signals/${completing.id}/validate`, { action: 'accepted' });
	expect((await titles(anna, '?completed=true')).length).toBe(before.length + 1);
	expect((await batches())[0].count).toBe(1);
	const rest = `signals/batch/${batch.batch_id}/validate`;
	expect(await send(anna, 'POST', rest, { action: 'rejected' })).toEqual({ count: 1 });
	expect(await batches()).toEqual([]);
});

test('triage remembers what was said', async () => {
	const anna = await freshPerson();
	const first = await send(anna, 'POST', 'triage', { message: 'What should I work on today?' });
	const { do_next } = await send(anna, 'GET', 'tasks/dashboard');
	expect(first.response).toContain(do_next[0].title);
	await send(anna, 'POST', 'triage', { ...first, message: 'And then?' });
	const path = `triage/conversations/${first.conversation_id}`;
	expect((await send(anna, 'GET', path)).messages).toHaveLength(4);
	await send(anna, 'DELETE', path);
	expect(await status(anna, 'GET', path)).toBe(404);
});

test('a document keeps its text to the letter', async () => {
	const anna = await freshPerson(blank);
	const initial_content = ' You · 3–9 Mar\n\nWhat the log could not see:\n';
	const sent = { document_type: 'journal', title: 'Report', initial_content };
	const { id } = await send(anna, 'POST', 'documents', sent);
	expect((await send(anna, 'GET', `documents/${id}`)).content_markdown).toBe(initial_content);
	expect(await status(await freshPerson(blank), 'GET', `documents/${id}`)).toBe(403);
});

test.each([
	// 10 June 2025 was a Tuesday
	['today', 0],
	['tomorrow', 1],
	['Tuesday', 7],
	['wednesday', 1],
	['monday', 6],
	['next week', 7],
	['someday', null]
])('"%s" is %s days ahead', (name, days) => {
	const today = Date.parse('2025-06-10') / 86_400_000;
	expect(dayNamed(name, today)).toBe(days === null ? null : today + days);
});
