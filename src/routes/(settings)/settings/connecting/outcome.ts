/** What came of a provider's answer */
export type Outcome = {
	failed?: boolean;
	text: string;
	/** When the user is taken back to the settings, and what is to be told there */
	next?: { ms: number; key?: Record<string, string | number> };
};
