import { fetchWithAuth } from '../api/fetch-with-auth.ts';
import { path, query } from '../api/path.ts';
import { safePageUrl } from '../safe-page-url.ts';

export type FeedbackKind = 'issue' | 'suggestion';

export type FeedbackStatus = 'new' | 'triaged' | 'in_progress' | 'resolved' | 'wont_fix';

export type FeedbackSubmission = {
	page_path: string;
	page_url: string;
	user_agent: string;
	/** Width, "x" and height of the window */
	viewport: string;
	app_version: string;
	kind: FeedbackKind;
	message: string;
};

/** A report as the admin queue lists it. */
export type FeedbackReport = FeedbackSubmission & {
	id: number;
	status: FeedbackStatus;
	created_at: string;
	user_id: number;
	reporter: { email?: string };
	/** The reporter never sees it */
	admin_notes: string | null;
	/** What the reporter is told */
	resolution_note: string | null;
};

export type FeedbackCounts = { open_issues: number; open_suggestions: number; total: number };

/** What an admin changes; `notify` mails the resolution to the reporter. */
export type FeedbackChange = Partial<
	Pick<FeedbackReport, 'status' | 'admin_notes' | 'resolution_note'>
> & { notify?: boolean };

export const feedbackStatusLabels: Record<FeedbackStatus, string> = {
	new: 'New',
	triaged: 'Triaged',
	in_progress: 'In progress',
	resolved: 'Resolved',
	wont_fix: "Won't fix"
};

/** Refusals are thrown in the backend's words; when it is in trouble, as `failure`. */
async function request<Answer>(
	failure: string,
	below: string,
	method = 'GET',
	body?: object
): Promise<Answer> {
	const response = await fetchWithAuth(`/api/v1/feedback${below}`, {
		method,
		credentials: 'include',
		...(body && {
			headers: { 'Content-Type': 'application/json' },
			body: JSON.stringify(body)
		})
	});
	if (response.ok) return response.json();
	const refusal = response.status < 500 ? await response.json().catch(() => null) : null;
	const detail = refusal?.detail;
	throw new Error(typeof detail === 'string' && detail ? detail : failure);
}

/** Sends a report together with the page it came from. */
export const sendFeedback = (
	report: Pick<FeedbackSubmission, 'kind' | 'message'> & Partial<FeedbackSubmission>
) =>
	request('Could not send your feedback.', '', 'POST', {
		page_path: safePageUrl(location.pathname),
		page_url: safePageUrl(location.href).slice(0, 1000),
		user_agent: navigator.userAgent.slice(0, 500),
		viewport: `${innerWidth}x${innerHeight}`,
		app_version: 'capacitor',
		...report
	} satisfies FeedbackSubmission);

type QueueFilter = { status?: FeedbackStatus; kind?: FeedbackKind; openOnly?: boolean };

export async function listFeedback(filter: QueueFilter = {}): Promise<FeedbackReport[]> {
	const { status, kind, openOnly } = filter;
	const wanted = query({ status: status || null, kind: kind || null, open_only: openOnly || null });
	const answer = await request<{ feedback?: FeedbackReport[] }>(
		'Could not load the feedback queue.',
		`/admin${wanted}`
	);
	return answer.feedback ?? [];
}

export const getFeedbackCounts = () =>
	request<FeedbackCounts>('Could not load feedback counts.', '/admin/counts');

export const updateFeedback = (id: number, change: FeedbackChange) =>
	request<FeedbackReport>('Could not update that report.', path`/admin/${id}`, 'PATCH', change);
