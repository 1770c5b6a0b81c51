import { inWords } from '#lib/tasks/badge-text.ts';
import type { PendingAction, TaskDraft } from '#lib/tasks/workflow.ts';

export const percentOf = (share: number) => Math.round(share * 100);

/** What the button of a suggested action says. */
export function actionLabel({ action_type, parameters }: PendingAction): string {
	const { label, when, to, recipient, topic, type } = parameters ?? {};
	switch (action_type) {
		case 'create_subtask':
			return String(label || 'Create subtask');
		case 'schedule':
			return `Schedule: ${when || 'Pick a time'}`;
		case 'send_email':
			return `Email: ${to || recipient || 'Contact'}`;
		case 'research':
			return String(topic || 'Research topic');
		case 'draft':
			return `Draft: ${type || 'content'}`;
		default:
			return inWords(action_type || 'action');
	}
}

export const draftText = ({ subject, body = '' }: TaskDraft) =>
	(subject ? `Subject: ${subject}\n\n${body}` : body).trim();
