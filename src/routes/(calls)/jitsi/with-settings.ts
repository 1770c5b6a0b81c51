import { API_BASE, MEETING_HOST, WEB_URL } from '$app/env/public';

const settings: Record<string, string> = { API_BASE, MEETING_HOST, WEB_URL };

/** Fills in a file that works outside the app, and so can't import what it needs to know. */
export const withSettings = (source: string) =>
	source.replace(/'%(\w+)%'/g, (_, name) =>
		JSON.stringify(settings[name]).replaceAll('<', '\\u003c')
	);
