import { mount, unmount } from 'svelte';
import { expect, test } from 'vitest';
import Bar from './Bar.svelte';

test.each([
	[42.6, 100, '43', '42.6%'],
	[130, 100, '100', '100%'],
	[-5, 100, '0', '0%'],
	[1.5, 3, '1.5', '50%'],
	[NaN, 100, '0', '0%']
])('%f of %i', async (value, max, announced, width) => {
	const bar = mount(Bar, { target: document.body, props: { label: 'Spent', value, max } });
	const node = document.querySelector('[role=progressbar]')!;
	expect(node.getAttribute('aria-valuenow')).toBe(announced);
	expect((node.firstElementChild as HTMLElement).style.width).toBe(width);
	await unmount(bar);
});
