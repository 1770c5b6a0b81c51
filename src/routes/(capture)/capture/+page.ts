/*
 * Asks for waiting atoms as the route loads, without awaiting them here.
 */
import { underWay } from '#lib/api/under-way.ts';
import { listWaitingAtoms } from '#lib/capture/atoms/atom-requests.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => ({ recentAtoms: underWay(listWaitingAtoms(5)) });
