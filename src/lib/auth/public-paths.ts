const exact = new Set([
	'/login',
	'/signup',
	'/forgot-password',
	'/reset-password',
	'/verify-email',
	'/try-it-out',
	'/teams/accept-invitation',
	'/guest/join',
	'/guest/join/',
	'/call-diagnostic',
	// Addresses of the product's site, which this app has no page for
	'/welcome',
	'/contact',
	'/blog',
	'/about',
	'/features',
	'/security',
	'/overview',
	'/sales',
	'/marketing',
	'/help-center',
	'/operations'
]);
const below = ['/guest/claim/', '/dev/', '/blog/'];

/** Whether a page may be seen without a sign-in. */
export function isPublicPath(path: string): boolean {
	return exact.has(path) || below.some((start) => path.startsWith(start));
}
