import { redirect } from '@sveltejs/kit';
import type { PageLoad } from './$types';

export const load: PageLoad = ({ url: { searchParams } }) => {
	redirect(302, `/meetings/timeline${searchParams.size ? `?${searchParams}` : ''}`);
};
