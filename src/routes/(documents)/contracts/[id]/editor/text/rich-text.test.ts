import type { Command } from '@milkdown/kit/prose/state';
import { TextSelection } from '@milkdown/kit/prose/state';
import { afterEach, expect, test } from 'vitest';
import { linkTo, link } from './links.ts';
import { RichText } from './rich-text.ts';
import { setHeading, toolGroups } from './tools.ts';

let text: RichText;

async function open(markdown: string) {
	const root = document.createElement('div');
	document.body.append(root);
	text = await RichText.open(root, { label: '', placeholder: '', markdown, onupdate: () => {} });
}

afterEach(() => text.close());

function select(from: number, to = from) {
	const { state, dispatch } = text.view;
	dispatch(state.tr.setSelection(TextSelection.create(state.doc, from, to)));
}

const run = (command: Command) => command(text.view.state, text.view.dispatch, text.view);
const tool = (label: string) => toolGroups.flat().find((tool) => tool.label === label)!;

const typeAtStart = () => text.view.dispatch(text.view.state.tr.insertText('A ', 1));

test.each([
	['The price is [NEEDS: client_name].', 'A The price is [NEEDS: client_name].'],
	['[NEEDS: a*b*] and more', 'A [NEEDS: a*b*] and more'],
	// Neither may become a link, nor the address of one
	['[NEEDS: price]: net', 'A [NEEDS: price]\\: net'],
	['See [NEEDS: price]\\(net)', 'A See [NEEDS: price]\\(net)'],
	['[Client]: Acme\n\nAsk [Client] first', 'A \\[Client]: Acme\n\nAsk \\[Client] first'],
	['[Unit]: #12', 'A \\[Unit]: #12'],
	['See [the site][1]\n\n[1]: https://a.test/b', 'A See [the site](https://a.test/b)'],
	['x\n\n* one\n* two\n\n***\n\ny', 'A x\n\n- one\n- two\n\n---\n\ny'],
	['x\n\n```js title=x\na\n```', 'A x\n\n```js title=x\na\n```'],
	['x\n\n```Price list\n```', 'A x\n\n```Price list\n```'],
	['Signed: ____\nDate: ____', 'A Signed: \\_\\_\\_\\_\nDate: \\_\\_\\_\\_']
])('no sentence is lost, and each gap stays one: %j', async (markdown, changed) => {
	await open(markdown);
	expect(text.read()).toBe(markdown);
	typeAtStart();
	expect(text.read()).toBe(changed);
	// What was saved reads the same the next time
	text.put(changed);
	typeAtStart();
	expect(text.read()).toBe(`A ${changed}`);
});

test.each<[string, string, string]>([
	['Bold', 'one', '**one**'],
	['Strike', 'one', '~~one~~'],
	['Inline code', 'one', '`one`'],
	['Quote', 'one', '> one'],
	['Bulleted list', 'one', '- one'],
	['Numbered list', '- one\n- two', '1. one\n2. two'],
	['Bulleted list', '1. one\n2. two', '- one\n- two'],
	['Task list', 'one', '- [ ] one'],
	['Task list', '- [x] one', '- one'],
	['Code block', 'one', '```\none\n```'],
	['Divider line', 'one\n\ntwo', 'one\n\n---\n\ntwo']
])('%s makes %j into %j', async (label, before, after) => {
	await open(before);
	const at = text.view.state.doc.content.firstChild!.isTextblock ? 1 : 3;
	select(at, at + 3);
	run(tool(label).run);
	expect(text.read()).toBe(after);
});

test.each(['Bold', 'Quote', 'Bulleted list', 'Task list', 'Code block'])(
	'%s is taken back by the same button',
	async (label) => {
		await open('one');
		select(1, 4);
		run(tool(label).run);
		expect(tool(label).isOn!(text.view.state)).toBe(true);
		run(tool(label).run);
		expect(text.read()).toBe(label === 'Task list' ? '- one' : 'one');
	}
);

test('a heading, a link and a table', async () => {
	await open('one two');
	run(setHeading(2));
	select(1, 4);
	run(linkTo('a.test'));
	expect(text.read()).toBe('## [one](https://a.test) two');
	select(2);
	expect(link.isOn!(text.view.state)).toBe(true);
	run(link.run);
	run(setHeading(0));
	run(tool('Table').run);
	run(tool('Table').run);
	const lines = text.read().split('\n');
	expect(lines[0]).toBe('one two');
	expect(lines.filter((line) => line.startsWith('|'))).toHaveLength(5);
});
