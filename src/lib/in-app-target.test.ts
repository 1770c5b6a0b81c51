import { expect, test } from 'vitest';
import { inAppTarget } from './in-app-target.ts';

test.each([
	['/tasks?view=all', '/tasks?view=all'],
	['/', '/'],
	['//evil.test', null],
	['/\\evil.test', null],
	['/\t/evil.test', null],
	['/.//evil.test', null],
	['https://evil.test/', null],
	['tasks', null],
	[null, null]
])('the way back %j leads to %j', (address, target) => {
	expect(inAppTarget(address)).toBe(target);
});
