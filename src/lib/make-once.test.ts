import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from './api/refusal.ts';
import { lastId, makeOnce } from './make-once.ts';

beforeEach(() => sessionStorage.clear());

test.each<[string, Error, boolean, number]>([
	['arrived', new ConnectionError(), true, 1],
	['never arrived', new ConnectionError(), false, 2],
	// Somebody else's of that name is none of ours
	['was refused', new ApiError('No', 409), true, 2]
])('what %s is there once after another try', async (_, failure, isThere, requests) => {
	const make = vi.fn().mockRejectedValueOnce(failure).mockResolvedValue('made');
	const create = makeOnce('thing', make, async () => (isThere ? 'made' : undefined));
	await expect(create('x')).rejects.toBe(failure);
	expect(await create('x')).toBe('made');
	expect(make).toHaveBeenCalledTimes(requests);
});

test('a look that fails is taken again', async () => {
	const make = vi.fn().mockRejectedValue(new ConnectionError());
	const find = vi.fn().mockRejectedValueOnce(new ConnectionError()).mockResolvedValue('made');
	const create = makeOnce('thing', make, find);
	await expect(create('x')).rejects.toThrow();
	await expect(create('x')).rejects.toThrow();
	expect(await create('x')).toBe('made');
	expect(make).toHaveBeenCalledTimes(1);
});

test('the same may be wished for again, and an older one of its kind isn’t it', async () => {
	const records = [{ id: 4, text: 'Ok' }];
	let isLost = true;
	const send = makeOnce(
		'here',
		async (text: string) => {
			const made = { id: lastId(records) + 1, text };
			records.push(made);
			if (isLost) throw new ConnectionError();
			return made;
		},
		async (text, newest) => records.find((one) => one.id > newest && one.text === text),
		() => lastId(records)
	);
	await expect(send('Ok')).rejects.toThrow();
	isLost = false;
	expect(await send('Ok')).toEqual({ id: 5, text: 'Ok' });
	expect(await send('Ok')).toEqual({ id: 6, text: 'Ok' });
});
