const secretKeys = ['token', 'invite', 'jwt', 'mcp_auth', 'temp_id', 'code', 'state'];

/** A page's address fit for reports and statistics: values that open a door are blanked. */
export function safePageUrl(address: string): string {
	const inApp = address.startsWith('/');
	const url = URL.parse(address, inApp ? 'http://app' : undefined);
	if (!url) return '';
	url.pathname = url.pathname.replace(/^(\/guest\/claim\/)[^/]+/, '$1-');
	for (const key of secretKeys) if (url.searchParams.has(key)) url.searchParams.set(key, '');
	const redirect = url.searchParams.get('redirect');
	if (redirect) url.searchParams.set('redirect', safePageUrl(redirect));
	return inApp ? url.pathname + url.search + url.hash : url.href;
}
