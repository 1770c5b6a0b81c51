/*
 * Follows each query the whole way round: it is read into filters, and from these come the
 * backend's question, the words for the period and the address written back. The written address
 * may differ from the one read, since old forms, empty values and unknown periods do not return.
 */
import { expect, test } from 'vitest';
import {
	isFiltered,
	periodText,
	readTimelineFilters,
	timelineAddress,
	timelineQuestion
} from './filters.ts';

/**
 * Half past midnight on 5 March, local time: a day taken in UTC would be the 4th in zones an hour
 * or more ahead.
 */
const now = new Date(2026, 2, 5, 0, 30);

test.each([
	['', {}, '', ''],
	[
		'?client=acme,beta&type=meeting',
		{ tags: '{"client":["acme","beta"],"type":["meeting"]}' },
		'',
		'?client=acme%2Cbeta&type=meeting'
	],
	[
		'?tags={"client":["acme"]}&type=x&team=3',
		{ tags: '{"client":["acme"]}', team_id: '3' },
		'',
		'?team=3&client=acme'
	],
	['?tags={"client":"acme"}', {}, '', ''],
	['?tags=null', {}, '', ''],
	['?a=x,,%20x,&a=y', { tags: '{"a":["x","y"]}' }, '', '?a=x%2Cy'],
	[
		'?from=2026-01-02&range=7d',
		{ date_from: '2026-01-02' },
		'From 2026-01-02',
		'?range=custom&from=2026-01-02'
	],
	['?to=2026-01-02', { date_to: '2026-01-02' }, 'Until 2026-01-02', '?range=custom&to=2026-01-02'],
	['?range=custom', {}, '', '?range=custom'],
	['?range=soon&from=soon', {}, '', ''],
	['?range=7d', { date_from: '2026-02-26' }, 'Last 7 days', '?range=7d'],
	['?range=year', { date_from: '2026-01-01' }, 'This year', '?range=year'],
	['?unread=1&search= a ', { search: ' a ' }, '', '?search=+a+'],
	['?unread=true', { unread_only: true }, '', '?unread=true']
])('%s', (address, question, period, written) => {
	const filters = readTimelineFilters(address);
	expect(JSON.parse(JSON.stringify(timelineQuestion(filters, now)))).toEqual(question);
	expect(periodText(filters)).toBe(period);
	// A custom range without days asks for nothing, so it must not count as a filter either.
	expect(isFiltered(filters)).toBe(Object.keys(question).length > 0);
	expect(timelineAddress(filters)).toBe(written);
});

test('a tag type that is called like a filter does not come back as that one', () => {
	// A plain "?team=x" reads as the team filter, so this tag is left out of the address.
	const filters = { ...readTimelineFilters('?a=b'), tags: new Map([['team', ['x']]]) };
	expect(timelineAddress(filters)).toBe('');
});
