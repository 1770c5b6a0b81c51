/** A time of the backend: a zone at its end is respected, none means UTC. */
export function parseTime(text: string | null | undefined): Date | null {
	if (!text) return null;
	const hasTime = /\d[T ]\d/.test(text);
	const hasZone = /(Z|[+-]\d\d:?\d\d)$/i.test(text);
	const date = new Date(hasTime && !hasZone ? `${text.replace(' ', 'T')}Z` : text);
	return Number.isNaN(date.getTime()) ? null : date;
}

const styles = {
	/** 3/5/2026, or as it is written where the reader is */
	numbers: {},
	/** 5 Mar */
	day: { day: 'numeric', month: 'short' },
	/** 5 Mar 2026 */
	date: { day: 'numeric', month: 'short', year: 'numeric' },
	/** Thu, 5 Mar */
	dayOfWeek: { weekday: 'short', day: 'numeric', month: 'short' },
	/** Thu */
	shortWeekday: { weekday: 'short' },
	/** Thu 14:05 */
	weekdayClock: { weekday: 'short', hour: '2-digit', minute: '2-digit' },
	/** Thursday */
	weekday: { weekday: 'long' },
	/** Thursday 5 March */
	wholeDay: { weekday: 'long', day: 'numeric', month: 'long' },
	/** 14:05 */
	clock: { hour: '2-digit', minute: '2-digit' },
	/** 5 Mar, 14:05 */
	moment: { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' },
	/** 5 Mar 2026, 14:05 */
	dateAndClock: {
		day: 'numeric',
		month: 'short',
		year: 'numeric',
		hour: '2-digit',
		minute: '2-digit'
	}
} satisfies Record<string, Intl.DateTimeFormatOptions>;

type TimeStyle = keyof typeof styles;

/** Making one takes long enough to be felt in a list of thousands */
const formats = new Map<TimeStyle, Intl.DateTimeFormat>();
let offset: number;

function formatFor(style: TimeStyle): Intl.DateTimeFormat {
	const here = new Date().getTimezoneOffset();
	// Each keeps to the time zone that it was made in
	if (here !== offset) formats.clear();
	offset = here;
	const format = formats.get(style) ?? new Intl.DateTimeFormat(undefined, styles[style]);
	formats.set(style, format);
	return format;
}

export function formatTime(time: Date | string | null | undefined, style: TimeStyle): string {
	const date = time instanceof Date ? time : parseTime(time);
	if (!date) return '';
	// A day without a time is the same day everywhere
	const isDay = typeof time === 'string' && /^\d+-\d+-\d+$/.test(time);
	return formatFor(style).format(isDay ? new Date(`${time}T00:00`) : date);
}

/** When something of a log happened. */
export const formatEventTime = (time: string | null | undefined): string =>
	formatTime(time, 'dateAndClock') || 'Unknown';

const plain = new Intl.DateTimeFormat('en-GB');

/** 05/03/2026, wherever somebody is */
export const plainDate = (date: Date): string => plain.format(date);

type AgeStyle = {
	/** What follows the number, such as " ago" */
	suffix?: string;
	/** The words for whole days; pages differ in when they turn to a date */
	days?: (days: number) => string;
};

/** How long ago something was: "just now", "5m", "3h", "2d". */
export function formatAge(time: string, style: AgeStyle = {}, now = Date.now()): string {
	const date = parseTime(time);
	if (!date) return '';
	const { suffix = '', days = (count) => `${count}d${suffix}` } = style;
	const minutes = Math.floor((now - date.getTime()) / 60_000);
	if (minutes < 1) return 'just now';
	if (minutes < 60) return `${minutes}m${suffix}`;
	const hours = Math.floor(minutes / 60);
	return hours < 24 ? `${hours}h${suffix}` : days(Math.floor(hours / 24));
}

/** "0:07", "12:30", "1:02:03"; a length that isn't known yet reads "0:00". */
export function formatLength(seconds: number): string {
	const whole = Number.isFinite(seconds) ? Math.max(0, Math.floor(seconds)) : 0;
	const two = (n: number) => String(n).padStart(2, '0');
	const hours = Math.floor(whole / 3600);
	const minutes = Math.floor(whole / 60) % 60;
	return hours ? `${hours}:${two(minutes)}:${two(whole % 60)}` : `${minutes}:${two(whole % 60)}`;
}
