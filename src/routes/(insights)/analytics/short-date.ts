/*
 * Formats a time as a date in the reader's locale, or as empty text when it can't be parsed.
 */
import { parseTime } from '#lib/time.ts';

export const shortDate = (time: string | null | undefined): string =>
	parseTime(time)?.toLocaleDateString() ?? '';
