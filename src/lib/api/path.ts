/** Builds a path from parts, each part encoded: path`/api/v1/tasks/${id}`. */
export function path(texts: TemplateStringsArray, ...parts: (string | number)[]): string {
	return texts.reduce((built, text, i) => built + encodeURIComponent(parts[i - 1]!) + text);
}

/** A query text with its "?", or nothing; members without a value are left out. */
export function query(
	members: Record<string, string | number | boolean | null | undefined>
): string {
	const search = new URLSearchParams();
	for (const [key, value] of Object.entries(members))
		if (value !== undefined && value !== null) search.set(key, String(value));
	return search.size ? `?${search}` : '';
}
