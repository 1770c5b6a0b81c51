import { navigating } from '$app/state';
import type { HandleClientError } from '@sveltejs/kit/hooks';
import '#lib/auth/session-check.ts';
import { createApiFetch } from '#lib/api/fetch-wrapper.ts';
import { handleStaleChunkError, hideNewVersion } from '#lib/shell/stale-module.ts';

window.fetch = hideNewVersion(createApiFetch(window.fetch));

export const handleError: HandleClientError = ({ kind, error, event }) => {
	const wanted = event.url.href;
	// Loaded ahead for a link under the pointer; nobody has clicked yet
	if (wanted !== location.href && !navigating.to) return;
	return handleStaleChunkError(error, kind === 'unknown' ? 500 : error.status, wanted);
};
