import { expect, test } from 'vitest';
import type { Contract } from '#lib/documents/contract.ts';
import { dateText } from '#lib/documents/date-text.ts';
import { deferred } from '#lib/testing.ts';
import { ContractList } from './contract-list.svelte.ts';
import { statusPill, typeLook } from './contract-look.ts';
import { MeetingLabels } from './meeting-labels.svelte.ts';
import { pageCount, pagesNear } from './pages.ts';

test.each([
	[1, 20, []],
	[1, 21, [1, 2]],
	[4, 80, [2, 3, 4]],
	[3, 80, [1, 2, 3, 4]],
	[4, 200, [2, 3, 4, 5, 6]],
	[9, 200, [7, 8, 9, 10]],
	[10, 200, [8, 9, 10]]
])('page %i of %i contracts leads to the pages %j', (page, total, near) => {
	const count = pageCount(total);
	expect(count > 1 ? pagesNear(page, count) : []).toEqual(near);
});

test('what the client has no word for is shown in the backend’s', () => {
	expect(statusPill('pending').label).toBe('Pending');
	expect(statusPill('on_hold')).toEqual({ label: 'On hold', tone: 'neutral' });
	expect(statusPill('constructor').label).toBe('Constructor');
	expect(statusPill(undefined).label).toBe('Unknown');
	expect(typeLook('nda').label).toBe('NDA');
	expect(typeLook('letter_of_intent').label).toBe('Letter of intent');
	expect(typeLook(undefined).label).toBe('');
	expect(dateText('2026-03-05T10:00:00')).toBe('Mar 5, 2026');
	expect(dateText(undefined)).toBe('');
});

const contract = (id: number, more: Partial<Contract> = {}) =>
	({ id, title: `Contract ${id}`, is_archived: false, meeting_id: null, ...more }) as Contract;

test('a page that is gone gives way to the last one', async () => {
	const asked: unknown[] = [];
	const list = new ContractList(async ({ page = 1 } = {}) => {
		asked.push(page);
		return { contracts: page > 2 ? [] : [contract(page)], total: 40 };
	});
	await list.goTo(3);
	expect(asked).toEqual([3, 2]);
	expect(list.page).toBe(2);
	expect(list.rows.data?.map(({ id }) => id)).toEqual([2]);
});

test('a late answer for the other tab is not shown, and neither is an empty list meanwhile', async () => {
	const general = deferred<{ contracts: Contract[]; total: number }>();
	const archived = deferred<{ contracts: Contract[]; total: number }>();
	const list = new ContractList(({ is_archived } = {}) =>
		is_archived ? archived.promise : general.promise
	);
	const first = list.load();
	const second = list.choose(true);
	general.resolve({ contracts: [contract(1)], total: 1 });
	await first;
	expect(list.rows.data).toBeUndefined();
	archived.resolve({ contracts: [contract(2, { is_archived: true })], total: 1 });
	await second;
	expect(list.rows.data?.map(({ id }) => id)).toEqual([2]);
});

test('each meeting is asked for once, and keeps its number when it has no name', async () => {
	const asked: string[] = [];
	const labels = new MeetingLabels(async (id) => {
		asked.push(id);
		if (id === '7') throw new Error('gone');
		return { title: null, name: 'Kickoff' };
	});
	const contracts = [5, 7, 5, null].map((meeting_id, i) => contract(i, { meeting_id }));
	await labels.load(contracts);
	await labels.load(contracts);
	expect(asked).toEqual(['5', '7']);
	expect([labels.of(5), labels.of(7)]).toEqual(['Kickoff', 'Meeting 7']);
});
