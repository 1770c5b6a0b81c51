/*
 * Describes a digest and words its dates and playing times for display. An unreadable time gives
 * empty text, and an unknown length reads "0:00".
 */
import { parseTime } from '#lib/time.ts';

/** A spoken summary of one week. */
export type Digest = {
	/** Names it */
	filename: string;
	/** Path of the sound on the backend */
	url: string;
	created_at?: string | null;
	is_read?: boolean | null;
};

/**
 * `string & {}` admits any other status while editors still suggest the two known ones.
 */
export type GenerationAnswer = { status: 'generated' | 'skipped' | (string & {}) };

/** "1:05"; an hour reads "60:00". */
export function formatPlaybackTime(seconds: number): string {
	// A sound's length can be NaN or infinite.
	const whole = Number.isFinite(seconds) ? Math.floor(seconds) : 0;
	return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}

/** "Thursday, March 5, 2026" */
export const formatDigestDate = (time: string | null | undefined): string =>
	parseTime(time)?.toLocaleDateString('en-US', {
		weekday: 'long',
		month: 'long',
		day: 'numeric',
		year: 'numeric'
	}) ?? '';

const DAY_MS = 24 * 3600_000;

export function formatDigestAge(time: string | null | undefined, now = Date.now()): string {
	const date = parseTime(time);
	if (!date) return '';
	// Counts full spans of 24 hours, not calendar dates: 30 hours give 1, "Yesterday". From 7 on,
	// the date is written out.
	const days = Math.floor((now - date.getTime()) / DAY_MS);
	if (days < 1) return 'Today';
	if (days === 1) return 'Yesterday';
	return days < 7 ? `${days} days ago` : formatDigestDate(time);
}
