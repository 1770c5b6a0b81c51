import { expect, test } from 'vitest';
import { ConnectionError } from '#lib/api/refusal.ts';
import { isSafeHandOff, loginErrorMessage } from './targets.ts';

test.each([
	['http://localhost:3118/callback?code=1', true],
	['some-client://done', true],
	['javascript:alert(1)', false],
	[' java\nscript:alert(1)', false],
	['data:text/html,x', false]
])('a hand-off to %j is safe: %j', (address, safe) => {
	expect(isSafeHandOff(address)).toBe(safe);
});

test.each([
	[{ status: 401, message: 'Nope' }, /^Incorrect username or password/],
	[{ status: 403, message: 'Verify first' }, /^Verify first$/],
	[{ status: 403, message: '' }, /^Please verify your email address/],
	[{ status: 501, message: 'Not here' }, /^Not here$/],
	[{ status: 503, message: 'x' }, /^Quillora is having trouble/],
	[new ConnectionError(), /^Can't reach Quillora/],
	[new SyntaxError('Unexpected token'), /^Login failed/],
	[new Error(''), /^Login failed/]
])('failure %#', (failure, text) => {
	expect(loginErrorMessage(failure)).toMatch(text);
});
