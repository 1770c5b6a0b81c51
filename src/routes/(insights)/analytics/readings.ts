/*
 * Turns a person's capture figures into short labels and sentences. Each function stands alone and
 * counts a missing figure as 0, so stats without any numbers still give a reading.
 */
import type { UserStats } from '#lib/capture/capture.ts';
import type { Pill } from '#lib/ui/status-pills.ts';

/**
 * A total of 0 gives 0 instead of a division by zero; 1 of 3 gives 33.
 */
export const sharePercent = (part = 0, total = 0): number =>
	total ? Math.round((100 * part) / total) : 0;

/**
 * The limits are in percent and repeated in `commitRateReading`; change both together, or label
 * and sentence disagree.
 */
export function commitRateBand(rate = 0): Pill {
	if (rate > 70) return { label: 'Strong', tone: 'success' };
	if (rate > 50) return { label: 'Steady', tone: 'attention' };
	return { label: 'Room to grow', tone: 'info' };
}

export function commitRateReading({ commit_rate = 0 }: UserStats): string {
	if (commit_rate > 70) return 'Excellent commit rate. You are turning thoughts into action.';
	if (commit_rate > 50) return 'Good commit rate. Keep converting captures into tasks.';
	return 'Many captures are still uncommitted. Consider converting more into tasks.';
}

export function streakReading({ current_streak = 0 }: UserStats): string {
	if (current_streak >= 7) return 'Strong streak. Daily captures build lasting habits.';
	if (current_streak > 0) return 'Building momentum. Try capturing something every day.';
	return 'Start a streak today. Daily captures compound over time.';
}

export function methodReading(stats: UserStats): string {
	const { total_voice_captures: voice = 0, total_text_captures: text = 0 } = stats;
	// One way must be more than double the other: 11 to 5 is mostly voice, 10 to 5 is balanced,
	// and so is 0 to 0.
	if (voice > 2 * text) return 'You capture mostly by voice, which is the fastest way in.';
	if (text > 2 * voice) return 'You prefer typing. Try voice capture for even faster input.';
	return 'A good balance between voice and text captures.';
}
