const rules: [RegExp, (found: RegExpMatchArray) => string][] = [
	[
		/blocked on(?:\s+([\p{L}\p{N}_]+))?/iu,
		([, who]) =>
			`Blocked on ${who ? who[0]!.toUpperCase() + who.slice(1) : 'someone'}. Stays where it is; comes back when they move.`
	],
	[/split/i, () => 'Split into two tasks, parent linked.'],
	[/after\s+(\S.*)/is, ([, rest]) => `Re-date after “${rest}”, matched against your calendar.`],
	[/not worth|too much scope|won['’]?t do/i, () => 'Archive, with your words attached.'],
	[/stop suggesting/i, () => 'Dismissed. It will not come back.']
];

/** How a sentence about a card reads. Whatever it says, filing keeps it as the reason. */
export function actionHint(sentence: string): string {
	const text = sentence.trim();
	if (!text) return '';
	for (const [pattern, hint] of rules) {
		const found = text.match(pattern);
		if (found) return hint(found);
	}
	return 'Not something it can do yet. Archive files this card with your sentence attached.';
}
