import { flushSync } from 'svelte';
import { expect, test, vi } from 'vitest';
import { GrowingRows } from './growing-rows.svelte.ts';

test('rows grow near the end, and another list begins short again', () => {
	let reach!: () => void;
	vi.stubGlobal(
		'IntersectionObserver',
		class {
			constructor(tell: (entries: { isIntersecting: boolean }[]) => void) {
				reach = () => tell([{ isIntersecting: false }, { isIntersecting: true }]);
			}
			observe() {}
			disconnect() {}
		}
	);
	let filter = $state({ status: 'open' });
	let rows!: GrowingRows;
	const drawn: number[] = [];
	const end = $effect.root(() => {
		rows = new GrowingRows(40, () => filter.status);
		$effect(() => void drawn.push(rows.count));
		$effect(() => rows.growWhenNear(document.createElement('div')));
	});
	const then = (change: () => void) => {
		change();
		flushSync();
	};
	flushSync();
	then(() => reach());
	then(() => reach());
	then(() => (filter = { status: 'open' }));
	then(() => (filter.status = 'done'));
	then(() => reach());
	expect(drawn).toEqual([40, 80, 120, 40, 80]);
	end();
	vi.unstubAllGlobals();
});
