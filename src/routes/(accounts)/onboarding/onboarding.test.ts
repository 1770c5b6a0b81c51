import { beforeEach, expect, test, vi } from 'vitest';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import { Onboarding } from './onboarding.svelte.ts';
import { Reminder, reminderObstacle, reminderTimeAt } from './reminder.svelte.ts';

const user = { id: 7, username: 'tess', first_name: 'Tess', last_name: '' };
const begin = () => new Onboarding('7', () => user);
const atom = { id: 'a1', title: 'Call Maria' } as Atom;
const KEY = 'onboarding_progress';

beforeEach(() => localStorage.clear());

test.each([
	['{"user_id":"7","step":4,"demo_atom":{"id":"a1"}}', 4],
	['{"user_id":"8","step":4}', 1],
	['{"user_id":"7","step":0}', 1],
	['{"user_id":"7","step":99}', 5],
	['null', 1],
	['not json', 1]
])('%s resumes at step %i', (stored, step) => {
	localStorage.setItem(KEY, stored);
	const onboarding = begin();
	expect(onboarding).toMatchObject({ step, userData: { first_name: 'Tess', last_name: '' } });
});

test('a capture that is answered late moves nobody who has gone on', () => {
	const onboarding = begin();
	for (let i = 0; i < 3; i++) onboarding.next();
	onboarding.captured([atom]);
	expect(onboarding).toMatchObject({ step: 4, demoAtom: atom });
	expect(begin()).toMatchObject({ step: 4, demoAtom: atom });
	onboarding.committed();
	expect([onboarding.step, begin().step]).toEqual([4, 5]);
});

test.each([
	[11, '08:00'],
	[12, '13:00'],
	[16, '13:00'],
	[17, '19:00']
])('at %i the reminder is set for %s', (hour, time) => {
	expect(reminderTimeAt(hour)).toBe(time);
});

test.each([
	['iPhone; CPU iPhone OS 16_3 like Mac OS X', true, 'too-old'],
	['iPhone', true, 'too-old'],
	['iPhone; CPU iPhone OS 16_4 like Mac OS X', false, 'not-installed'],
	['iPhone; CPU iPhone OS 17_0 like Mac OS X', true, null],
	['Linux; Android 14', false, null]
])('%s, on the home screen: %s', (userAgent, standalone, obstacle) => {
	expect(reminderObstacle(userAgent, standalone)).toBe(obstacle);
});

test.each([
	['accepted', () => Promise.resolve(true), { on: true, refused: false, decided: false }],
	['denied', () => Promise.resolve(false), { on: false, refused: true, decided: true }],
	['failed', () => Promise.reject(new Error()), { on: false, refused: true, decided: true }]
])('%s push still keeps the chosen time', async (outcome, enablePush, state) => {
	const recordPromptOutcome = vi.fn();
	const savePreference = vi.fn(() => Promise.reject(new Error('offline')));
	const reminder = new Reminder(new Date(2026, 0, 1, 9), {
		enablePush,
		recordPromptOutcome,
		savePreference
	});
	reminder.time = '19:00';
	await reminder.enable();
	expect(reminder).toMatchObject({ ...state, busy: false });
	expect(recordPromptOutcome).toHaveBeenCalledExactlyOnceWith(outcome);
	expect(savePreference).toHaveBeenCalledExactlyOnceWith('19:00');
});
