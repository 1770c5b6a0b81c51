import { afterEach, expect, test, vi } from 'vitest';
import type { ProfileRecord } from '../requests.ts';
import { fieldsOf, initialsOf, toSend } from './profile.svelte.ts';
import { timeZoneLabel, timeZones } from './time-zones.ts';

afterEach(() => vi.restoreAllMocks());

const anna: ProfileRecord = {
	id: 1,
	username: 'anna b',
	first_name: 'Anna Maria',
	last_name: 'Berg',
	email: 'anna@quillora.test',
	timezone: 'UTC'
};

test.each([
	['untouched', anna, {}, ['Anna Maria', 'Berg']],
	['untouched but for blanks', anna, { name: ' Anna Maria Berg ' }, ['Anna Maria', 'Berg']],
	['never set', { ...anna, first_name: null, last_name: null }, {}, ['', null]],
	['of one word', anna, { name: 'Anna ' }, ['Anna', null]],
	['of three words', anna, { name: 'Eva Holm Berg' }, ['Eva', 'Holm Berg']],
	['emptied', anna, { name: ' ' }, ['', null]]
])('a name that is %s', (_, record, typed, [first_name, last_name]) => {
	const sent = toSend({ ...fieldsOf(record), ...typed }, record);
	expect(sent).toMatchObject({ first_name, last_name, email: anna.email, timezone: 'UTC' });
});

test('what was emptied is sent as null', () => {
	const sent = toSend({ name: '', email: '', department: '', timezone: '' }, anna);
	expect(sent).toMatchObject({ email: null, department: null, timezone: null });
});

test.each([
	['Anna Maria Berg', '', 'AM'],
	['anna', '', 'A'],
	['', 'bo.lund@quillora.test', 'BL'],
	['', '', '?']
])('the initials of %j with the address %j', (name, email, initials) => {
	expect(initialsOf({ name, email, department: '', timezone: '' })).toBe(initials);
});

test('time zones can be chosen, and read, where the runtime knows none', () => {
	vi.spyOn(Intl, 'supportedValuesOf').mockImplementation(() => {
		throw new RangeError();
	});
	expect(timeZones()).toHaveLength(15);
	expect(timeZoneLabel('Asia/Tokyo')).toBe('Asia/Tokyo (GMT+09:00)');
	expect(timeZoneLabel('Mars/Base')).toBe('Mars/Base');
});
