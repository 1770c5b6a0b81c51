/**
 * Whether the runtime itself complains, about a cancelled request, an answer that is no JSON or a bug.
 * An error class of ours speaks to users, whatever it is derived from.
 */
function isRuntimeError(failure: unknown): boolean {
	if (failure instanceof DOMException) return true;
	const kinds: unknown[] = [TypeError, SyntaxError, RangeError, ReferenceError];
	return kinds.includes((failure as Error).constructor);
}

/** What a failure says of itself when that is meant for the user, else the given text. */
export function messageOf(failure: unknown, otherwise: string): string {
	const speaks = failure instanceof Error && !isRuntimeError(failure);
	return (speaks && failure.message) || otherwise;
}
