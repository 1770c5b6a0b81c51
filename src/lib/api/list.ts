/** The list of an answer that holds it bare or under a name; an answer without one has none. */
export function listIn<Item>(answer: unknown, name?: string): Item[] {
	const list =
		name && !Array.isArray(answer) ? (answer as Record<string, unknown>)?.[name] : answer;
	return Array.isArray(list) ? list : [];
}
