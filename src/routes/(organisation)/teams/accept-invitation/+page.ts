import { error } from '@sveltejs/kit';
import { guestClient } from '#lib/api/json.ts';
import { query } from '#lib/api/path.ts';
import { ApiError, refusalText } from '#lib/api/refusal.ts';
import { underWay } from '#lib/api/under-way.ts';
import type { TeamInvitation } from '#lib/organisation/team.ts';
import type { PageLoad } from './$types';

function refuse(failure: unknown): never {
	// A refusal without a body of its own comes from something in between
	if (failure instanceof ApiError && failure.body)
		error(failure.status, refusalText(failure.body) ?? 'Invalid invitation');
	console.error('Error validating invitation:', failure);
	error(500, 'Failed to validate invitation');
}

export const load: PageLoad = ({ url }) => {
	const token = url.searchParams.get('token');
	if (!token) error(400, 'Missing invitation token');
	const address = `/teams/invitations/validate${query({ token })}`;
	return { token, invitation: underWay(guestClient.get<TeamInvitation>(address).catch(refuse)) };
};
