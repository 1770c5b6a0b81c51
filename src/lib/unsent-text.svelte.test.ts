import { flushSync } from 'svelte';
import { beforeEach, expect, test } from 'vitest';
import { authStore } from './auth/auth-state.svelte.ts';
import { isReloadHeld } from './busy.ts';
import { tokenFor } from './testing.ts';
import { keepUnsentText } from './unsent-text.svelte.ts';

function open() {
	let text = $state('');
	const close = $effect.root(() => {
		keepUnsentText(
			'draft',
			() => text,
			(kept) => (text = kept)
		);
	});
	flushSync();
	return {
		close,
		read: () => text,
		type(typed: string) {
			text = typed;
			flushSync();
		}
	};
}

function signIn(name: string) {
	authStore.signIn({ access_token: tokenFor(name) });
	flushSync();
}

beforeEach(() => {
	sessionStorage.clear();
	signIn('anna');
});

test('a text comes back until it is sent, and holds the page only while it is typed', () => {
	const first = open();
	first.type('The lighthouse');
	expect(isReloadHeld()).toBe(true);
	first.close();
	const second = open();
	expect([second.read(), isReloadHeld()]).toEqual(['The lighthouse', false]);
	second.type('');
	second.close();
	const third = open();
	expect(third.read()).toBe('');
	third.close();
});

test('a text belongs to its writer', () => {
	const left = open();
	left.type('The lighthouse');
	signIn('vera');
	left.close();
	const next = open();
	expect(next.read()).toBe('');
	signIn('anna');
	expect(next.read()).toBe('The lighthouse');
	next.close();
});
