/** "1:00", "62:05": a moment of a call in minutes, however long it was. */
export function formatMoment(seconds: number | undefined): string {
	if (seconds === undefined) return 'Approx. moment';
	const whole = Math.max(0, Math.round(seconds));
	return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
}
