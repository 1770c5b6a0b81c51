import { redirect } from '@sveltejs/kit';
import { query } from '#lib/api/path.ts';
import type { PageLoad } from './$types';

/** Old invite links named the room; the invite says it all. */
export const load: PageLoad = ({ url }) => {
	const invite = url.searchParams.get('invite') || undefined;
	redirect(302, `/guest/join${query({ invite, legacy: 1 })}`);
};
