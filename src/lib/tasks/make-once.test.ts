import { expect, test, vi } from 'vitest';
import { lastId, makeOnce } from './make-once.ts';

test('what was made though its answer got lost is found by the next try, and only by that', async () => {
	const records = [{ id: 4, text: 'Ok' }];
	const lost = new TypeError('Failed to fetch');
	const make = vi.fn(async (text: string, isLost: boolean) => {
		const made = { id: lastId(records) + 1, text };
		records.push(made);
		if (isLost) throw lost;
		return made;
	});
	const send = (text: string, isLost = false) =>
		makeOnce('here', text, lastId(records), {
			make: () => make(text, isLost),
			find: async (from) => records.find((one) => one.id > from && one.text === text)
		});

	await expect(send('Ok', true)).rejects.toBe(lost);
	expect(await send('Ok')).toEqual({ id: 5, text: 'Ok' });
	expect(await send('Ok')).toEqual({ id: 6, text: 'Ok' });
	expect(make).toHaveBeenCalledTimes(2);

	make.mockRejectedValueOnce(lost);
	await expect(send('Never arrived')).rejects.toBe(lost);
	expect(await send('Never arrived')).toMatchObject({ id: 7 });
});
