import type { PageLoad } from './$types';

export const load: PageLoad = ({ url: { searchParams } }) => ({
	atom: searchParams.get('atom') ?? '',
	meeting: searchParams.get('meeting') ?? '',
	title: searchParams.get('title') ?? ''
});
