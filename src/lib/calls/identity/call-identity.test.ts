import { expect, test, vi } from 'vitest';
import { json } from '../../testing.ts';
import { searchCallIdentities, setCallIdentity } from './call-identity.ts';

const contacts = [
	{ id: 1, name: ' Anna Berg ', linked_user_id: 7 },
	{ id: 2, name: 'Joanna' }
];
const teams = [
	{ id: 3, name: 'Planning' },
	{ id: 4, name: 'Design' }
];
const request = vi.fn<typeof fetch>();
vi.stubGlobal('fetch', request);

const answerLists = () =>
	request.mockImplementation(async (address) =>
		String(address).includes('/contacts') ? json(contacts) : json(teams)
	);

test.each([
	['', ['contact-1', 'contact-2', 'team-3', 'team-4']],
	[' ANn ', ['contact-1', 'contact-2', 'team-3', 'create', 'text']],
	['anna berg', ['contact-1', 'contact-2', 'text']]
])('a search for "%s" offers %j', async (query, keys) => {
	answerLists();
	const options = await searchCallIdentities(query);
	expect(options.map(({ key }) => key)).toEqual(keys);
	expect(options.filter(({ shares }) => shares).map(({ key }) => key)).toEqual(
		keys.filter((key) => key === 'contact-1' || key.startsWith('team-'))
	);
});

test('a name can be picked while the backend is away', async () => {
	request.mockRejectedValue(new TypeError('Failed to fetch'));
	expect((await searchCallIdentities(' Bo & Co ')).map(({ pick }) => pick)).toEqual([
		{ name: 'Bo & Co', create_contact: true },
		{ name: 'Bo & Co' }
	]);
	expect(request).toHaveBeenCalledWith('/api/v1/contacts?limit=20&q=Bo+%26+Co', expect.anything());
});

test.each([
	[json({ detail: 'No such contact' }, 422), 'No such contact'],
	[json({ detail: [{ msg: 'odd' }] }, 422), 'HTTP 422'],
	[new Response('<html>', { status: 500 }), 'HTTP 500']
])('a refused choice fails in words: %#', async (answer, message) => {
	request.mockResolvedValue(answer);
	await expect(setCallIdentity(5, { contact_id: 9 })).rejects.toThrow(message);
});
