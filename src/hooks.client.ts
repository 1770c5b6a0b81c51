import type { HandleClientError } from '@sveltejs/kit/hooks';
import '#lib/auth/session-check.ts';
import { createApiFetch } from '#lib/api/fetch-wrapper.ts';
import { handleStaleChunkError } from '#lib/shell/stale-module.ts';

window.fetch = createApiFetch(window.fetch);

export const handleError: HandleClientError = ({ kind, error }) =>
	handleStaleChunkError(error, kind === 'unknown' ? 500 : error.status);
