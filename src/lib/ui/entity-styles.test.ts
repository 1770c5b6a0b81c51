import { expect, test } from 'vitest';
import { entityStyle, entityStyles, fallbackEntityStyle } from './entity-styles.ts';
import { projectStatusPill } from './status-pills.ts';

test('kinds and statuses that nobody knows get a neutral look, whatever their name', () => {
	expect(entityStyle('mind_atom')).toBe(entityStyles.atom);
	for (const kind of ['', null, 'constructor']) expect(entityStyle(kind)).toBe(fallbackEntityStyle);
	expect(projectStatusPill('paused')).toEqual({ label: 'paused', tone: 'neutral' });
	expect(projectStatusPill('')).toEqual({ label: 'Unknown', tone: 'neutral' });
});
