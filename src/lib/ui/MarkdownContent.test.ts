import { flushSync, mount, unmount } from 'svelte';
import { expect, test, vi } from 'vitest';
import MarkdownContent from './MarkdownContent.svelte';

// The real sanitiser needs a real browser; here a stand-in marks what went through it
vi.mock('dompurify', () => ({ default: { sanitize: (html: string) => `<i>clean</i>${html}` } }));

test('markdown keeps its line breaks and goes through the sanitiser', async () => {
	const props = { content: 'one\ntwo ~~old~~' };
	const component = mount(MarkdownContent, { target: document.body, props });
	flushSync();
	const { innerHTML } = document.querySelector('.markdown-content')!;
	expect(innerHTML).toContain('<i>clean</i><p>one<br>two <del>old</del></p>');
	await unmount(component);
});
