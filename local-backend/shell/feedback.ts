import { Hono } from 'hono';
import type {
	FeedbackChange,
	FeedbackCounts,
	FeedbackKind,
	FeedbackReport,
	FeedbackStatus
} from '../../src/lib/feedback/feedback.ts';
import { sendMail } from '../mail.ts';
import { jsonBody, trimmed } from '../request.ts';
import { signedIn, superuser, type Signed } from '../accounts/sessions.ts';
import { Table } from '../world.ts';

const kinds: unknown[] = ['issue', 'suggestion'] satisfies FeedbackKind[];
const openStatuses: unknown[] = ['new', 'triaged', 'in_progress'] satisfies FeedbackStatus[];
const statuses = [...openStatuses, 'resolved', 'wont_fix'];
const MAX_LENGTH = 4000;

const reports = new Table<FeedbackReport>('feedback');
const isOpen = (report: FeedbackReport) => openStatuses.includes(report.status);

export const feedback = new Hono<Signed>();

feedback.post('/api/v1/feedback', signedIn, async (c) => {
	const body = await jsonBody(c);
	const message = trimmed(body.message);
	if (!kinds.includes(body.kind))
		return c.json({ detail: 'Choose between an issue and a suggestion' }, 422);
	if (!message) return c.json({ detail: 'Write a few words first' }, 422);
	if (message.length > MAX_LENGTH)
		return c.json({ detail: `Keep it under ${MAX_LENGTH} characters` }, 422);
	const person = c.get('person');
	const { id, status, created_at } = reports.add({
		page_path: trimmed(body.page_path),
		page_url: trimmed(body.page_url),
		user_agent: trimmed(body.user_agent),
		viewport: trimmed(body.viewport),
		app_version: trimmed(body.app_version),
		kind: body.kind as FeedbackKind,
		message,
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

feedback.patch('/api/v1/feedback/admin/:id', async (c) => {
	const report = reports.get(c.req.param('id'));
	if (!report) return c.json({ detail: 'No such report' }, 404);
	const { status, admin_notes, resolution_note, notify } = await jsonBody(c);
	const isNote = (value: unknown) => value == null || typeof value === 'string';
	if (status !== undefined && !statuses.includes(status))
		return c.json({ detail: 'No such status' }, 422);
	if (!isNote(admin_notes) || !isNote(resolution_note))
		return c.json({ detail: 'A note is a text' }, 422);
	const changes = { status, admin_notes, resolution_note } as FeedbackChange;
	for (const [field, value] of Object.entries(changes))
		if (value !== undefined) Object.assign(report, { [field]: value });
	if (notify === true && status === 'resolved' && report.reporter.email)
		sendMail(
			report.reporter.email,
			'Your feedback has been resolved',
			report.page_path || '/',
			report.resolution_note ?? ''
		);
	return c.json(report);
});
