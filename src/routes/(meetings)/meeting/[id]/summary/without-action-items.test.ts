import { expect, test } from 'vitest';
import { withoutActionItems } from './without-action-items.ts';

test.each([
	['<p>One</p><h2>Key Action Items</h2><ul>', '<p>One</p>'],
	['<p>One</p><div><h2><b>Action Items</b></h2> Key Action Items', '<p>One</p>'],
	['<h2>Key Points</h2><p>One</p>', '<h2>Key Points</h2><p>One</p>']
])('%s', (summary, shown) => expect(withoutActionItems(summary)).toBe(shown));
