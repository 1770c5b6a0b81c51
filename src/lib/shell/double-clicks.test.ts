import { expect, it } from 'vitest';
import { ignoreStrayClicks } from './double-clicks.ts';

it('lets the second click of two reach only what the first one hit', () => {
	document.body.innerHTML = `
		<button id="row"><b id="icon"></b></button>
		<button id="next-row"></button>
		<label id="label"><i id="words"></i><input type="checkbox" id="box" /></label>`;
	const stop = ignoreStrayClicks();
	const click = (id: string, detail: number) =>
		document
			.getElementById(id)!
			.dispatchEvent(new MouseEvent('click', { detail, bubbles: true, cancelable: true }));

	expect(click('row', 1)).toBe(true);
	expect(click('icon', 2)).toBe(true);
	expect(click('next-row', 1)).toBe(true);
	expect(click('row', 2)).toBe(false);

	const box = document.querySelector('input')!;
	click('words', 1);
	expect(box.checked).toBe(true);
	click('words', 2);
	expect(box.checked).toBe(false);
	stop();
});
