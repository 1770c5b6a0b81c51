import { onDestroy } from 'svelte';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { toastStore } from '../../ui/toasts.svelte.ts';

/**
 * For a component that shows its own failures. The function that comes back says one to whoever has
 * gone on to other things by then; to those who are still there it says nothing.
 */
export function toldAfterLeaving(): (failure: string) => void {
	const { userId } = authStore;
	let isGone = false;
	onDestroy(() => (isGone = true));
	return (failure) => {
		if (isGone && userId === authStore.userId) toastStore.add(failure, 'error', 0);
	};
}
