import { untrack } from 'svelte';
import { authStore } from './auth/auth-state.svelte.ts';
import { holdReload } from './busy.ts';
import { session } from './storage.ts';

/**
 * For a component with a text that somebody types and that isn't stored yet: what `read` answers is kept
 * in this tab, and `write` gets it back after a reload, a new sign-in or a way round other pages. It
 * belongs to its writer, so `write` gets an empty text when somebody else comes, and is forgotten once
 * `read` answers nothing. Meanwhile no automatic reload interrupts the typing.
 */
export function keepUnsentText(key: string, read: () => string, write: (text: string) => void) {
	const place = $derived(`${key}:${authStore.userId ?? ''}`);
	let shown: string | undefined;
	let found = '';

	function takeBack() {
		found = session.get(place) ?? '';
		write(found);
	}

	$effect(() => {
		const isOther = shown !== undefined && shown !== place;
		shown = place;
		// What one person wrote is not shown to the next
		untrack(() => {
			if (isOther || (!read() && session.get(place))) takeBack();
		});
	});

	$effect(() => {
		const text = read();
		if (!text.trim()) return session.remove(place);
		session.set(place, text);
		// As it was found it would wait for ever, perhaps in a dialog that nobody opens again
		if (text !== found) return holdReload('typed text');
	});

	$effect(() => {
		const comeBack = ({ persisted }: PageTransitionEvent) => {
			// Another page of this tab may have sent the text since
			if (persisted) takeBack();
		};
		window.addEventListener('pageshow', comeBack);
		return () => window.removeEventListener('pageshow', comeBack);
	});
}
