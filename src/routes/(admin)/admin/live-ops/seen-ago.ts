import { parseTime } from '#lib/time.ts';

/** "45s ago", "3m ago", "120m ago" */
export function formatSeenAgo(time: string | null | undefined, now = Date.now()): string {
	const date = parseTime(time);
	if (!date) return '';
	const seconds = Math.max(0, Math.round((now - date.getTime()) / 1000));
	return seconds < 60 ? `${seconds}s ago` : `${Math.round(seconds / 60)}m ago`;
}
