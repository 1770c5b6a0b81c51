import { Hono } from 'hono';
import * as v from 'valibot';
import type { FeedbackCounts, FeedbackReport } from '../../src/lib/feedback/feedback.ts';
import { signedIn, superuser, type Signed } from '../accounts/sessions.ts';
import { sendMail } from '../mail.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { Table } from '../store.ts';
import { onNewOrganisation } from '../world.ts';

const openStatuses = ['new', 'triaged', 'in_progress'] as const;
const MAX_LENGTH = 4000;

const reports = new Table<FeedbackReport>('feedback');
const isOpen = (report: FeedbackReport) => openStatuses.some((status) => status === report.status);

const text = v.optional(v.pipe(v.string(), v.trim()), '');

const newReport = v.object({
	kind: v.picklist(['issue', 'suggestion'], 'Choose between an issue and a suggestion'),
	message: v.pipe(
		filled('Write a few words first'),
		v.maxLength(MAX_LENGTH, `Keep it under ${MAX_LENGTH} characters`)
	),
	page_path: text,
	page_url: text,
	user_agent: text,
	viewport: text,
	app_version: text
});

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3600_000).toISOString();

// Every organisation reports into the same queue: it needs only one set of samples
onNewOrganisation((founder, [colleague = founder]) => {
	if (reports.list().length) return;
	const sample = (
		{ id, email }: typeof founder,
		details: Pick<FeedbackReport, 'kind' | 'message' | 'page_path'> & Partial<FeedbackReport>
	) =>
		reports.add({
			page_url: '',
			user_agent: 'Mozilla/5.0 (X11; Linux x86_64)',
			viewport: '1440x900',
			app_version: 'capacitor',
			status: 'new',
			created_at: hoursAgo(2),
			user_id: id,
			reporter: { email },
			admin_notes: null,
			resolution_note: null,
			...details
		});
	sample(founder, {
		kind: 'issue',
		message: 'The call with the printer is listed twice since this morning.',
		page_path: '/meetings/timeline',
		status: 'resolved',
		created_at: hoursAgo(70),
		admin_notes: 'Uploaded twice from the phone',
		resolution_note: 'It is listed once again. Reload the page to see it.'
	});
	sample(colleague, {
		kind: 'suggestion',
		message: 'Could the board remember which columns I folded?',
		page_path: '/board',
		status: 'triaged',
		created_at: hoursAgo(26)
	});
	sample(founder, {
		kind: 'issue',
		message: 'The date of a task jumps back by a day.\nI chose Friday and it says Thursday.',
		page_path: '/tasks'
	});
});

export const feedback = new Hono<Signed>();

feedback.post('/api/v1/feedback', signedIn, async (c) => {
	const person = c.get('person');
	const { id, status, created_at } = reports.add({
		...(await bodyOf(c, newReport)),
		status: 'new',
		created_at: new Date().toISOString(),
		user_id: person.id,
		reporter: { email: person.email },
		admin_notes: null,
		resolution_note: null
	});
	return c.json({ id, status, created_at }, 201);
});

feedback.use('/api/v1/feedback/admin/*', signedIn, superuser);

feedback.get('/api/v1/feedback/admin', (c) => {
	const { status, kind, open_only } = c.req.query();
	const wanted = reports.list(
		(report) =>
			(!status || report.status === status) &&
			(!kind || report.kind === kind) &&
			(open_only !== 'true' || isOpen(report))
	);
	return c.json({ feedback: wanted.reverse() });
});

feedback.get('/api/v1/feedback/admin/counts', (c) => {
	const open = reports.list(isOpen);
	return c.json({
		open_issues: open.filter((r) => r.kind === 'issue').length,
		open_suggestions: open.filter((r) => r.kind === 'suggestion').length,
		total: reports.list().length
	} satisfies FeedbackCounts);
});

const note = v.optional(v.nullable(v.string('A note is a text')));

const change = v.object({
	status: v.optional(v.picklist([...openStatuses, 'resolved', 'wont_fix'], 'No such status')),
	admin_notes: note,
	resolution_note: note,
	notify: v.optional(v.boolean())
});

feedback.patch('/api/v1/feedback/admin/:id', async (c) => {
	const report = reports.get(c.req.param('id')) ?? refuse(404, 'No such report');
	const { notify, ...changes } = await bodyOf(c, change);
	Object.assign(report, changes);
	if (notify && changes.status === 'resolved' && report.reporter.email)
		sendMail(
			report.reporter.email,
			'Your feedback has been resolved',
			report.page_path || '/',
			report.resolution_note ?? ''
		);
	return c.json(report);
});
