// @vitest-environment node
import { describe, expect, test } from 'vitest';
import { changeIn, withChanges } from './changes.ts';
import { diffOf } from './diff.ts';
import { briefIn, draft } from './drafting.ts';
import { fillGaps, gapsIn, valueIn } from './gaps.ts';

const text = `# Menus

Paid within 30 days, or 130 days by the $ rate.

## Delivery

- By car
- By bike

### Hours

Mornings.

## Signatures

Both sign here.`;

/**
 * Undefined means that changeIn saw no change in the wish. An unrecognised wish therefore also
 * fails the cases that expect the same text back, since those compare with the text itself.
 */
const changed = (wish: string) => {
	const change = changeIn(wish);
	return change && withChanges(text, [change]);
};

describe('a wish', () => {
	test.each([
		['replace 30 days with 14 days', 'Paid within 14 days, or 130 days by the $ rate.'],
		['Please change "30 Days" to $1 & $&', 'Paid within $1 & $&, or 130 days by the $ rate.'],
		['remove by bike', '- By car\n\n### Hours'],
		['delete the delivery section', 'the $ rate.\n\n## Signatures'],
		['add Tips are welcome.', 'Mornings.\n\nTips are welcome.\n\n## Signatures'],
		[
			'add a clause about late delivery',
			'## Late delivery\n\n[NEEDS: late_delivery]\n\n## Signatures'
		]
	])('%s', (wish, part) => {
		// Most of the expected parts reach into the neighbouring lines, which shows that nothing
		// is left in between. After "remove by bike" a blank line and "### Hours" follow "- By
		// car" directly, so the empty bullet went too.
		expect(changed(wish)).toContain(part);
	});

	// Both wishes are understood as changes, but their words fit nowhere: "40 days" isn't in the
	// text, and there is neither a heading nor a sentence with "warranty".
	test.each(['replace 40 days with 14 days', 'delete the warranty'])(
		'%s: leaves the text as it is',
		(wish) => expect(changed(wish)).toBe(text)
	);

	// "additional costs" begins with "add", but a space or a colon has to follow that word before
	// it counts as a wish.
	test.each(['What is missing?', 'Is the price paid to Maja?', 'additional costs'])(
		'%s: is none',
		(wish) => expect(changeIn(wish)).toBeUndefined()
	);
});

test('gaps are found once, filled by any spelling of their names, and never with nothing', () => {
	const open = 'For [NEEDS: client_name] and [NEEDS: price], says [NEEDS: client_name].';
	expect(gapsIn(open)).toMatchObject([
		{ key: 'client_name', context_before: 'For ' },
		{ key: 'price', context_after: ', says [NEEDS: client_name].' }
	]);
	expect(valueIn(open, 'The client name is Acme')).toEqual({ key: 'client_name', value: 'Acme' });
	expect(valueIn(open, 'Price: 12 is fine')).toEqual({ key: 'price', value: '12 is fine' });
	// The first names no gap. The second names one, but asks about it instead of giving a value.
	for (const said of ['The weather is fine', 'The price is what?'])
		expect(valueIn(open, said)).toBeUndefined();
	// "$1" has to arrive as typed and not as a reference to a regex group, and the blank price
	// leaves its gap open.
	expect(fillGaps(open, { 'Client name': 'A $1', price: ' ' })).toBe(
		'For A $1 and [NEEDS: price], says A $1.'
	);
});

test('a comparison marks words, and escapes them', () => {
	// The blank line that goes after "One" and the one that comes before "New" count nowhere,
	// which leaves two new lines and one old one.
	expect(diffOf('One\n\nWithin 30 days <b>', 'One\nWithin 14 days <b>\n\nNew')).toEqual({
		diff_text: '- Within 30 days <b>\n+ Within 14 days <b>\n+ New',
		diff_html:
			'<p>Within <del class="removed">30</del><ins class="added">14</ins> days &lt;b&gt;<ins class="added"><br>New</ins></p>',
		additions: 2,
		deletions: 1
	});
});

test('every sentence of a description is in its draft', () => {
	const said = briefIn(
		'Weber Print makes the menus. They cost 400 euros.\n- Ready in May, on Monday.\nThe drawings belong to Maja.'
	);
	// With "essential", extra terms that nobody spoke about are left out, and the notice period is
	// one of them. The standard depth asks for it as a gap.
	const lean = draft({ title: 'Menus', said, depth: 'essential' });
	for (const sentence of said) expect(lean).toContain(`- ${sentence}`);
	expect(said).toHaveLength(4);
	expect(lean).not.toContain('notice_period');
	expect(draft({ title: 'Menus', said })).toContain('[NEEDS: notice_period]');
});
