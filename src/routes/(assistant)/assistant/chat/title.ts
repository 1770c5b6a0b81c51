const LENGTH = 50;

/** A new chat is named after its first message. */
export function titleOf(message: string): string {
	if (message.length <= LENGTH) return message;
	// Half an emoji at the end is no text to some backends
	return `${message.slice(0, LENGTH).replace(/[\uD800-\uDBFF]$/, '')}...`;
}
