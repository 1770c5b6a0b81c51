type Track = (...args: unknown[]) => void;

declare global {
	interface Window {
		/** The analytics tracker that a deployment may put on the page */
		umami?: Track | { track: Track };
	}
}

/** Tells the page's analytics tracker, when there is one; its failures are its own. */
export function track(...args: unknown[]) {
	try {
		const { umami } = window;
		if (typeof umami === 'function') umami(...args);
		else umami?.track(...args);
	} catch {
		// nothing depends on it
	}
}
