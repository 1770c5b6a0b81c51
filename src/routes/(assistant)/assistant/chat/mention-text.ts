const typed = /@(\w*)$/;

/** What is typed behind an "@" right before the caret; nothing without one. */
export const mentionQuery = (beforeCaret: string): string | undefined =>
	typed.exec(beforeCaret)?.[1];

/** Puts a picked name in the place of what was typed, and tells where the caret goes. */
export function insertMention(text: string, caret: number, label: string) {
	const before = text.slice(0, caret).replace(typed, () => `@${label} `);
	return { text: before + text.slice(caret), caret: before.length };
}
