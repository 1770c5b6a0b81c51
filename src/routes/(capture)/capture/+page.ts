import { ApiError } from '#lib/api/refusal.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import type { PageLoad } from './$types';
import { listWaitingAtoms } from '#lib/capture/atoms/atom-requests.ts';

type CaptureData = { recentAtoms: Atom[]; loadError: string };

export const load: PageLoad = async (): Promise<CaptureData> => {
	try {
		return { recentAtoms: await listWaitingAtoms(5), loadError: '' };
	} catch (error) {
		if (error instanceof ApiError && error.status === 401) {
			console.log('[CAPTURE_PAGE] Token expired during load, atoms will load after refresh');
			return { recentAtoms: [], loadError: '' };
		}
		if (!(error instanceof ApiError))
			console.error('[CAPTURE_PAGE] Error loading recent atoms:', error);
		return { recentAtoms: [], loadError: 'Could not load your recent captures.' };
	}
};
