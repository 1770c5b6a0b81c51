import { expect, test } from 'vitest';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import { formatExampleAge, workflowStats } from './workflow-stats.ts';

const now = new Date('2026-03-14T12:00:00Z');
const hoursAgo = (hours: number) => new Date(now.getTime() - hours * 3600_000).toISOString();

const atom = (kinds: (string | undefined)[], details: Partial<Atom> = {}) =>
	({
		title: kinds.join(),
		status: 'captured',
		confidence: 0.5,
		created_at: hoursAgo(1),
		suggested_actions: kinds.map((kind) => ({ kind })),
		...details
	}) as Atom;

test('a range counts by the calendar, and never what has no time', () => {
	const atoms = [1, 23.9, 25, 6.9 * 24, 8 * 24, 40 * 24].map((hours) =>
		atom([], { created_at: hoursAgo(hours) })
	);
	atoms.push(atom([], { created_at: undefined }), atom([], { created_at: 'soon' }));
	const counts = (['24h', '7d', '30d', 'all'] as const).map(
		(range) => workflowStats(atoms, range, now).captures
	);
	expect(counts).toEqual([2, 4, 5, 6]);
});

test('patterns count suggestions, the commit rate counts captures', () => {
	const stats = workflowStats(
		[
			atom(['talk_to_guide', 'sing', undefined]),
			atom(['email', 'email', 'draft', 'email'], { status: 'committed', confidence: 1 }),
			atom(['learn', 'decide'], { confidence: undefined }),
			atom(['email'], { status: 'completed' }),
			atom([], { suggested_actions: undefined })
		],
		'7d',
		now
	);
	expect(stats).toMatchObject({
		captures: 5,
		suggestions: 10,
		suggestionsPerCapture: 2,
		commitRate: 40,
		patternTypes: 3
	});
	expect(stats.patterns.map(({ pattern, count }) => [pattern, count])).toEqual([
		['communication', 5],
		['general', 3],
		['research', 1],
		['decision', 1]
	]);
	const [communication, , research] = stats.patterns;
	expect(communication).toMatchObject({ avgConfidence: 90, commitRate: 100 });
	expect(communication!.recentExamples.map(({ title }) => title)).toEqual(
		Array(3).fill('email,email,draft,email')
	);
	expect(research).toMatchObject({ avgConfidence: 0, commitRate: 0 });
});

test('nothing captured is zero everywhere', () => {
	expect(workflowStats([], 'all', now)).toMatchObject({
		suggestionsPerCapture: 0,
		commitRate: 0,
		patterns: []
	});
});

test.each([
	[0.9, 'just now'],
	[23.9, '23h ago'],
	[6.9 * 24, '6d ago'],
	[7 * 24, new Date(now.getTime() - 7 * 24 * 3600_000).toLocaleDateString()]
])('an example of %d hours ago', (hours, age) => {
	expect(formatExampleAge(hoursAgo(hours), now.getTime())).toBe(age);
});
