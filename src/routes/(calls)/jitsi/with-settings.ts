import { API_BASE, APP_URL, MEETING_HOST } from '$app/env/public';

const settings: Record<string, string> = { API_BASE, APP_URL, MEETING_HOST };

/** Fills in a file that works outside the app, and so can't import what it needs to know. */
export const withSettings = (source: string) =>
	source.replace(/'%(\w+)%'/g, (_, name) =>
		JSON.stringify(settings[name]).replaceAll('<', '\\u003c')
	);
