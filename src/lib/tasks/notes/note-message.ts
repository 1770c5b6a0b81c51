export type NoteMessage = {
	name: string;
	avatarUrl: string;
	/** The day, as it is shown */
	timestamp: string;
	text: string;
};

export type NoteGroup = Omit<NoteMessage, 'text'> & { messages: string[] };

/** What one person says in a row stands together, under the day of the first. */
export function groupMessages(messages: NoteMessage[]): NoteGroup[] {
	const groups: NoteGroup[] = [];
	for (const { text, ...author } of messages) {
		const current = groups.at(-1);
		if (current?.name === author.name) current.messages.push(text);
		else groups.push({ ...author, messages: [text] });
	}
	return groups;
}
