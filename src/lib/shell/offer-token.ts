import { tokenRefreshManager } from '../auth/refresh.ts';

declare global {
	interface Window {
		/** The page bootstrap, which is no module, asks here for a token that is good now. */
		__qlValidToken?: () => Promise<string | null>;
	}
}

/**
 * Lets the service worker send the captures that it kept for the signed-in user while there was
 * no network. To be called whenever somebody is signed in.
 */
export function offerTokenToWorker() {
	window.__qlValidToken = () => tokenRefreshManager.getValidToken();
	window.dispatchEvent(new Event('ql-token-ready'));
}
