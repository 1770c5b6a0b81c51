/** A name of the backend in words: "due_soon" reads "Due Soon". */
export const inWords = (name: string) =>
	name
		.replace(/[\s_-]+/g, ' ')
		.trim()
		.replace(/(^| )\p{L}/gu, (start) => start.toUpperCase());

/** That the user made it themselves goes unsaid. */
export const badgeText = (badge: string | null | undefined) =>
	badge?.trim().toLowerCase() === 'user' ? '' : inWords(badge ?? '');
