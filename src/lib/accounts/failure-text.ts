import { messageOf } from '../api/refusal.ts';

/** What to tell somebody whose request failed: our words for its status, else the backend's. */
export function failureText(
	failure: unknown,
	textForStatus: Record<number, string>,
	fallback: string
): string {
	const { status = 0, message } = (failure ?? {}) as { status?: number; message?: string };
	if (textForStatus[status]) return textForStatus[status];
	return failure instanceof Error ? messageOf(failure, fallback) : message || fallback;
}
