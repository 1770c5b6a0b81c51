/** The part of a summary before its action items, which have a tab of their own. */
export const withoutActionItems = (html: string): string =>
	html
		.split(/(?:Key )?Action Items/, 1)[0]!
		// The heading that they stood in
		.replace(/(?:<[a-z][^<>]*>\s*)+$/i, '');
