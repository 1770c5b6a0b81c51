import { expect, test } from 'vitest';
import { withBracketedWords } from './bracketed-words.ts';
import { markdown } from './markdown.ts';

test.each([
	['Signed by <Tenant> today', 'Signed by &lt;Tenant> today'],
	['<Tenant>\n**pays**', '&lt;Tenant>\n<strong>pays</strong>'],
	['</Tenant> and <Name of client>', '&lt;/Tenant> and &lt;Name of client>'],
	['for <start-date/>, **<Price>**', 'for &lt;start-date/>, <strong>&lt;Price></strong>'],
	['x < y and z > w, x <y and z> w', 'x &lt; y and z &gt; w, x &lt;y and z> w'],
	['`<Tenant>` and <b>bold</b>', '<code>&lt;Tenant&gt;</code> and <b>bold</b>'],
	['<a.b@c.de>', '<a href="mailto:a.b@c.de">a.b@c.de</a>'],
	['a <script>b</script>', 'a <script>b</script>']
])('words in angle brackets are read, and HTML stays HTML: %j', (text, html) => {
	const shown = withBracketedWords(markdown.parse(text, { async: false }));
	expect(shown).toBe(`<p>${html}</p>\n`);
});
