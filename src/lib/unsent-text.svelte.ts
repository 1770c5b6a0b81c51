import { untrack } from 'svelte';
import { authStore } from './auth/auth-state.svelte.ts';
import { session } from './storage.ts';

type Unsent = { owner: string; text: string };

/**
 * For a component with a text that takes a while to write: when the sign-in ends under it, as it may
 * on sending, the text waits in this tab until its writer is back.
 */
export function keepUnsentText(key: string, read: () => string, write: (text: string) => void) {
	let owner: string | null;

	$effect(() => {
		owner = authStore.userId;
		if (owner === null) return;
		const unsent = session.getJson(key) as Partial<Unsent> | null;
		session.remove(key);
		if (unsent?.owner === owner && unsent.text && !untrack(read)) write(unsent.text);
	});

	$effect(() =>
		authStore.onUserChange(() => {
			const text = read();
			if (owner === null || !text.trim()) return;
			session.set(key, JSON.stringify({ owner, text } satisfies Unsent));
		})
	);
}
