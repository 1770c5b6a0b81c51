import { expect, test } from 'vitest';
import { exportSections, type ExportChoice, type ExportContent } from './export-sections.ts';
import { textBlocks } from './text-blocks.ts';

const nothing = {
	summary: false,
	actionPoints: false,
	notes: false,
	transcript: false,
	timestamps: false
};
const transcript = [{ time: '00:01:05', text: ' Hello <you>' }, { text: 'Bye' }];

test.each<[string, ExportContent, Partial<ExportChoice>, string]>([
	['nothing chosen', { summary: 'a' }, {}, ''],
	['summary', { summary: 'a' }, { summary: true }, '<h1>Summary</h1>a'],
	[
		'texts are escaped',
		{ actionPoints: 'a & b', notes: [{ title: "<'>" }] },
		{ actionPoints: true, notes: true },
		'<h1>Action Points</h1><div>a &amp; b</div><hr /><h1>&lt;&#39;&gt;</h1><p></p>'
	],
	[
		'with times',
		{ transcript },
		{ transcript: true, timestamps: true },
		'<h1>Transcript</h1><p>[00:01:05]  Hello &lt;you&gt;<br />Bye</p>'
	],
	[
		'without times',
		{ transcript },
		{ transcript: true },
		'<h1>Transcript</h1><p>Hello &lt;you&gt;<br />Bye</p>'
	],
	['no transcript to give', { transcript: [] }, { transcript: true }, '']
])('export: %s', (_what, content, chosen, html) =>
	expect(exportSections(content, { ...nothing, ...chosen })).toBe(html)
);

test('a page that lets people edit the summary exports it as edited', () => {
	document.body.innerHTML = '<div id="editableContent">mine</div>';
	const html = exportSections({ summary: 'theirs' }, { ...nothing, summary: true });
	document.body.innerHTML = '';
	expect(html).toBe('<h1>Summary</h1>mine');
});

test('a document is set line by line', () => {
	const html = `<h2>Plan <em>B</em></h2>
		<ol><li>One</li><li>Two<ul><li>Deep</li></ul></li></ol><hr />
		<p>a<br />b\nc <b>d</b></p><table><thead>
		<tr>
		<td>x</td>
		<td><p>y</p>
<p>z</p></td>
		</tr></thead></table>`;
	const lines = textBlocks(html).map((block) => {
		if (!block) return '---';
		const { level, indent, marker, runs } = block;
		const text = runs.map((run) => (run.bold || run.italics ? `*${run.text}*` : run.text)).join('');
		return [level, indent, marker, text.trim()].filter(Boolean).join(' ');
	});
	expect(lines).toEqual([
		'2 Plan *B*',
		'1 1. One',
		'1 2. Two',
		'2 • Deep',
		'---',
		'a',
		'b',
		'c *d*',
		'x   y z'
	]);
});
