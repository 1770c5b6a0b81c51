/** "01:02:05", with hours however short the recording is. */
export function formatMediaDuration(seconds: number | null | undefined): string {
	const whole = Math.floor(seconds || 0);
	return [Math.floor(whole / 3600), Math.floor(whole / 60) % 60, whole % 60]
		.map((part) => String(part).padStart(2, '0'))
		.join(':');
}
