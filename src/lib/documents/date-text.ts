import { parseTime } from '../time.ts';

/** Making one for each row takes long enough to be felt */
const dates = new Intl.DateTimeFormat('en-US', { month: 'short', day: 'numeric', year: 'numeric' });

/** Jan 5, 2026 */
export function dateText(time: string | null | undefined): string {
	const date = parseTime(time);
	return date ? dates.format(date) : '';
}
