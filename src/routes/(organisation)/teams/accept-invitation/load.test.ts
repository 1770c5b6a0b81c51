import { expect, test, vi } from 'vitest';
import { json } from '#lib/testing.ts';
import { load } from './+page.ts';

const open = (search: string) =>
	(async () =>
		(await load({ url: new URL(`http://localhost/${search}`) } as Parameters<typeof load>[0]))!
			.invitation)();

test.each([
	[400, 'Missing invitation token', '', json({})],
	[410, 'Used up', '?token=a', json({ detail: 'Used up' }, 410)],
	[410, 'Invalid invitation', '?token=a', json({}, 410)],
	[500, 'Failed to validate invitation', '?token=a', new Response('<p>', { status: 502 })],
	[500, 'Failed to validate invitation', '?token=a', new Response('<p>')]
])('%d %s', async (status, message, search, answer) => {
	const request = vi.fn<typeof fetch>().mockResolvedValue(answer);
	vi.stubGlobal('fetch', request);
	await expect(open(search)).rejects.toMatchObject({ status, body: { message } });
	expect(request).toHaveBeenCalledTimes(search ? 1 : 0);
});
