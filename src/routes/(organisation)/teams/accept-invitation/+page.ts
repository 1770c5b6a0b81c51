import { error } from '@sveltejs/kit';
import { apiUrl } from '#lib/api/addresses.ts';
import { fetchAnswer } from '#lib/api/fetch-answer.ts';
import { query } from '#lib/api/path.ts';
import { refusalText } from '#lib/api/refusal.ts';
import type { TeamInvitation } from '#lib/organisation/team.ts';
import type { PageLoad } from './$types';

/** Whoever follows the link needs no sign-in, and an old one must not get in the way. */
async function validate(token: string) {
	const address = apiUrl(`/teams/invitations/validate${query({ token })}`);
	const answer = await fetchAnswer(address, { headers: { 'Content-Type': 'application/json' } });
	return { ok: answer.ok, status: answer.status, body: (await answer.json()) as unknown };
}

export const load: PageLoad = async ({ url }) => {
	const token = url.searchParams.get('token');
	if (!token) error(400, 'Missing invitation token');
	const { ok, status, body } = await validate(token).catch((failure) => {
		console.error('Error validating invitation:', failure);
		error(500, 'Failed to validate invitation');
	});
	if (!ok) error(status, refusalText(body) ?? 'Invalid invitation');
	return { token, invitation: body as TeamInvitation };
};
