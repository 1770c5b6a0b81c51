import { expect, test } from 'vitest';
import { entityStyle } from '#lib/ui/entity-styles.ts';
import { FailureIcon } from '#lib/ui/messages/failure-icon.ts';
import { getAtomIcon } from './atom-icons.ts';

test('icons that stand for one thing are one icon', () => {
	expect(getAtomIcon('communication')).toBe(entityStyle('transcript_segment').icon);
	expect(getAtomIcon('message')).toBe(getAtomIcon('communication'));
	expect(getAtomIcon('failed')).toBe(FailureIcon);
});

test.each(['', 'unheard-of', 'constructor'])('%j gets the light bulb', (key) => {
	expect(getAtomIcon(key)).toBe(getAtomIcon('idea'));
});
