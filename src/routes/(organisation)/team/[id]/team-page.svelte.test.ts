import { beforeEach, expect, test, vi } from 'vitest';
import type { User } from '#lib/auth/user.ts';
import type { InvitationReceipt, Team, TeamMember } from '#lib/organisation/team.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { canDeleteTeam } from './can-delete-team.ts';
import { MemberRemoval } from './member-removal.svelte.ts';
import { noDetails, TeamDetails } from './team-details.svelte.ts';
import { nobody, TeamInvitation } from './team-invitation.svelte.ts';
import { TeamPage, type TeamRequests } from './team-page.svelte.ts';

const team = { id: 1, name: 'Design', description: 'Old', logo_url: null } as Team;
const member = (id: number, username = `user${id}`) => ({ id, username }) as TeamMember;

beforeEach(() => sessionStorage.clear());

/** As while a component is made */
function inComponent<Made>(make: () => Made): Made {
	let made!: Made;
	$effect.root(() => void (made = make()));
	return made;
}

async function world(requests: Partial<TeamRequests>) {
	const forms = inComponent(() => ({
		invitation: new UnsentForm('invitation', nobody),
		details: new UnsentForm('details', noDetails)
	}));
	const page = new TeamPage(1, forms, requests as TeamRequests);
	await page.load(Promise.resolve(team));
	await page.members.load(Promise.resolve([member(1), member(2)]));
	const details = new TeamDetails(page, forms.details);
	return { page, forms, details, invitation: new TeamInvitation(page, forms.invitation) };
}

test.each<[unknown, Partial<User> | null, boolean]>([
	[5, { id: 5 }, true],
	[5, { id: 6 }, false],
	['5', { id: 5 }, false],
	[undefined, {}, false],
	[5, { id: 6, is_superuser: true }, true],
	[5, null, false]
])('a team made by %j may be deleted by %j: %s', (created_by_user_id, user, expected) => {
	expect(canDeleteTeam({ created_by_user_id } as Team, user as User | null)).toBe(expected);
});

test('blank details are left out, and a failed save keeps what was typed', async () => {
	const updateTeam = vi.fn().mockRejectedValueOnce(new Error('No')).mockResolvedValue({});
	const { details } = await world({ updateTeam, fetchTeam: async () => team });
	details.edit();
	details.fields.name = ' ';
	await details.save();
	expect(details.saving.error).toBe('A team needs a name before it can be saved.');
	expect(updateTeam).not.toHaveBeenCalled();

	details.fields.name = ' Print ';
	details.fields.description = ' ';
	await details.save();
	expect(details.saving.error).toBe('No');
	expect(details).toMatchObject({ editing: true, fields: { name: ' Print ' } });
	await details.save();
	expect(updateTeam).toHaveBeenLastCalledWith(1, { name: 'Print' });
	expect(details).toMatchObject({ editing: false, fields: { name: 'Print', description: '' } });
});

test.each([
	[5_242_880, 'image/png', undefined],
	[5_242_881, 'image/png', 'That image is larger than 5 MB. Choose a smaller one.'],
	[10, '', 'That file is not an image. Choose a PNG, JPG or SVG.']
])('a logo of %d bytes and type "%s"', async (size, type, error) => {
	const uploadTeamLogo = vi.fn().mockResolvedValue({ ...team, logo_url: '/media/x' });
	const { page, details } = await world({ uploadTeamLogo });
	details.edit();
	details.fields.name = 'Half typed';
	await details.uploadLogo(new File([new Uint8Array(size)], 'logo.png', { type }));
	expect(page.actions.logo.error).toBe(error);
	expect(uploadTeamLogo).toHaveBeenCalledTimes(error ? 0 : 1);
	expect(details).toMatchObject({
		fields: { name: 'Half typed', logoUrl: error ? '' : '/media/x' }
	});
});

test('a removed member is gone even when the new list cannot be read', async () => {
	const removeTeamMember = vi.fn().mockRejectedValueOnce(new Error('')).mockResolvedValue({});
	const fetchTeamMembers = vi.fn().mockRejectedValue(new Error('HTTP 500'));
	const { page } = await world({ removeTeamMember, fetchTeamMembers });
	const onleft = vi.fn();
	const removal = new MemberRemoval(page, onleft);
	removal.pending = member(2, '');
	expect(await removal.remove()).toBe(false);
	expect(page.actions.removal.error).toBe('Could not remove User 2 from the team.');
	removal.pending = undefined;
	expect(await removal.remove()).toBe(true);
	expect(removeTeamMember).toHaveBeenLastCalledWith(1, 2);
	await vi.waitFor(() => expect(fetchTeamMembers).toHaveBeenCalled());
	expect(page.members.data).toEqual([member(1)]);
	expect(onleft).not.toHaveBeenCalled();
});

test('an invitation under way goes out once, whatever is opened and closed meanwhile', async () => {
	const answer = Promise.withResolvers<InvitationReceipt>();
	const sendTeamInvitation = vi.fn(() => answer.promise);
	const fetchTeamMembers = vi.fn().mockResolvedValue({ members: [member(1)] });
	const { page, forms, invitation } = await world({ sendTeamInvitation, fetchTeamMembers });
	Object.assign(forms.invitation.fields, { address: ' bo@quillora.test ', role: 'Admin' });
	const sending = invitation.send();
	page.resetActions();
	invitation.show();
	await invitation.send();
	answer.resolve({} as InvitationReceipt);
	await sending;
	expect(sendTeamInvitation.mock.calls).toEqual([[1, 'bo@quillora.test', 'Admin']]);
	expect(forms.invitation.fields).toEqual({ address: '', role: 'Admin' });
});
