import { untrack } from 'svelte';
import { authStore } from './auth/auth-state.svelte.ts';
import { holdReload } from './busy.ts';
import { session } from './storage.ts';

/**
 * For a component with a text that somebody types and that isn't stored yet: what `read` answers is kept
 * in this tab, and `write` gets it back after a reload, a new sign-in or a way round other pages. It is
 * forgotten once `read` answers nothing, and no automatic reload interrupts the typing.
 * The text belongs to its writer; a component that outlives the sign-in empties itself.
 * Answers how to forget the text, for one that has been sent and still stands there.
 */
export function keepUnsentText(key: string, read: () => string, write: (text: string) => void) {
	const place = $derived(`${key}:${authStore.userId ?? ''}`);
	/** What the component held when the person came: found here, or left by somebody else */
	let found = '';

	$effect(() => {
		const kept = session.get(place);
		untrack(() => {
			if (kept && !read()) write(kept);
			found = read();
		});
	});

	$effect(() => {
		const text = read();
		if (!text.trim()) return session.remove(place);
		// As it was found it would hold the page for ever, perhaps in a dialog that nobody opens again
		if (text === found) return;
		session.set(place, text);
		return holdReload('typed text');
	});

	return () => session.remove(place);
}
