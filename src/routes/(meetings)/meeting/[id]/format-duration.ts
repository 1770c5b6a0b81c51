/** "01:05", "01:02:05"; a length that nobody knows reads "--:--:--". */
export function formatDuration(seconds: unknown): string {
	if (typeof seconds !== 'number' || !Number.isFinite(seconds) || seconds <= 0) return '--:--:--';
	const whole = Math.floor(seconds);
	const hours = Math.floor(whole / 3600);
	return [...(hours ? [hours] : []), Math.floor(whole / 60) % 60, whole % 60]
		.map((part) => String(part).padStart(2, '0'))
		.join(':');
}
