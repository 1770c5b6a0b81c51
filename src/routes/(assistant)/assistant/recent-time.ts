import { formatTime, parseTime } from '#lib/time.ts';

const DAY_MS = 24 * 3600_000;

type Style = Parameters<typeof formatTime>[1];

/** The clock for today, a weekday for this week, and else the day. */
const recentTime =
	(thisWeek: Style, older: Style) =>
	(text: string | null | undefined, now = Date.now()): string => {
		const time = parseTime(text);
		if (!time) return '';
		const age = now - time.getTime();
		if (age < DAY_MS) return formatTime(time, 'clock');
		return formatTime(time, age < 7 * DAY_MS ? thisWeek : older);
	};

export const formatChatTime = recentTime('shortWeekday', 'day');
export const formatTimelineTime = recentTime('weekdayClock', 'moment');
