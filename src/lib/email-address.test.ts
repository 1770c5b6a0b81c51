import { expect, test } from 'vitest';
import { isEmailAddress } from './email-address.ts';

test.each([
	['bo@quillora.test', true],
	['a@b.c', true],
	[' bo@quillora.test', false],
	['bo@quillora', false],
	['bo@quillora.', false],
	['bo lund@quillora.test', false],
	['a@b@c.d', false]
])('"%s" is an address: %s', (text, expected) => {
	expect(isEmailAddress(text)).toBe(expected);
});
