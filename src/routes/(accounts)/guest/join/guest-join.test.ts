import { expect, test, vi } from 'vitest';
import { GuestJoin } from './guest-join.svelte.ts';

const invite = { ws_url: 'wss://media.test', token: 't' };

function setUp(room: typeof invite | null = invite, token = 'i') {
	const requests = {
		getInvitePreview: vi.fn(async () => ({ meeting_name: 'Standup' })),
		joinLiveAsGuest: vi.fn(async () => room),
		requestGuestToken: vi.fn(async () => ({ room_url: 'https://meet.test/r' })),
		tokenFromInvite: vi.fn(async () => ({ room_url: 'https://meet.test/u' }))
	};
	const leaveFor = vi.fn();
	const fields = { name: 'Gil', email: '' };
	const guest = new GuestJoin(() => token, { fields }, requests, leaveFor);
	return { guest, fields, requests, leaveFor };
}

test('the first invite is used once, later attempts ask anew', async () => {
	const { guest, fields, requests } = setUp();
	fields.name = ' Gil ';
	await guest.joinAsGuest();
	await guest.requestInvite();
	expect(requests.joinLiveAsGuest.mock.calls).toEqual([['i', 'Gil']]);
	await guest.requestInvite();
	expect(requests.joinLiveAsGuest).toHaveBeenCalledTimes(2);
	requests.joinLiveAsGuest.mockResolvedValue(null);
	await expect(guest.requestInvite()).rejects.toThrow('This meeting is no longer open for guests.');
	guest.comeBack();
	expect([guest.invite, guest.busy, fields.name]).toEqual([null, null, ' Gil ']);
});

test('without a live room the guest gets a seat in the video room', async () => {
	const { guest, fields, requests, leaveFor } = setUp(null);
	fields.email = ' gil@guest.test ';
	await guest.joinAsGuest();
	expect(requests.requestGuestToken).toHaveBeenCalledWith({
		name: 'Gil',
		email: 'gil@guest.test',
		invite: 'i'
	});
	expect(leaveFor).toHaveBeenCalledWith('https://meet.test/r');
	expect(guest.busy).toBe('guest');
});

test.each([
	['', 'Gil', 'This invite link is missing a token. Please ask the host for a new link.'],
	['i', '  ', 'Please enter your name']
])('with the invite "%s" and the name "%s" nothing is sent', async (token, name, error) => {
	const { guest, fields, requests } = setUp(invite, token);
	fields.name = name;
	await guest.joinAsGuest();
	expect(guest.error).toBe(error);
	expect(requests.joinLiveAsGuest).not.toHaveBeenCalled();
});
