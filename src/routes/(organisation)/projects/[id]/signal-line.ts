import type { MeetingImpactSignal } from '#lib/meetings/insights.ts';
import { formatTime } from '#lib/time.ts';

function momentOf(seconds: number) {
	const whole = Math.round(seconds);
	return `approx. ${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** Where a signal comes from: "From Weekly sync · approx. 2:05 · 5 Mar 2026". */
export const signalLine = ({
	meeting_name,
	timestamp_seconds,
	occurred_at
}: Pick<MeetingImpactSignal, 'meeting_name' | 'timestamp_seconds' | 'occurred_at'>): string =>
	[
		`From ${meeting_name}`,
		timestamp_seconds !== undefined && momentOf(timestamp_seconds),
		formatTime(occurred_at, 'date')
	]
		.filter(Boolean)
		.join(' · ');
