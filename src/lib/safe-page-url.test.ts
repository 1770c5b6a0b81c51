import { expect, test } from 'vitest';
import { safePageUrl } from './safe-page-url.ts';

test.each([
	['/tasks?view=all#top', '/tasks?view=all#top'],
	['', ''],
	['/reset-password?token=abc&setup=1', '/reset-password?token=&setup=1'],
	['/settings/calendar/callback?code=abc&state=def', '/settings/calendar/callback?code=&state='],
	['/guest/claim/abc?x=1', '/guest/claim/-?x=1'],
	['https://app.test/guest/join?invite=abc', 'https://app.test/guest/join?invite='],
	[
		`/login?redirect=${encodeURIComponent('/guest/claim/abc?jwt=def')}`,
		`/login?redirect=${encodeURIComponent('/guest/claim/-?jwt=')}`
	]
])('%s', (address, safe) => {
	expect(safePageUrl(address)).toBe(safe);
});
