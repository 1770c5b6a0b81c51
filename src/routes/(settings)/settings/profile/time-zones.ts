const FALLBACK_TIME_ZONES = [
	'Europe/Oslo',
	'Europe/London',
	'Europe/Berlin',
	'Europe/Madrid',
	'Europe/Moscow',
	'America/New_York',
	'America/Chicago',
	'America/Denver',
	'America/Los_Angeles',
	'Asia/Kolkata',
	'Asia/Singapore',
	'Asia/Tokyo',
	'Australia/Sydney',
	'Pacific/Auckland',
	'UTC'
];

export function timeZones(): string[] {
	try {
		return Intl.supportedValuesOf('timeZone');
	} catch {
		return FALLBACK_TIME_ZONES;
	}
}

/** The zone with its offset of this moment, such as "Europe/Oslo (GMT+01:00)". */
export function timeZoneLabel(zone: string): string {
	try {
		const format = new Intl.DateTimeFormat('en-GB', { timeZone: zone, timeZoneName: 'longOffset' });
		const offset = format.formatToParts().find(({ type }) => type === 'timeZoneName')?.value;
		return offset ? `${zone} (${offset})` : zone;
	} catch {
		return zone;
	}
}
