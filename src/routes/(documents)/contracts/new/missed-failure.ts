import { toastStore } from '#lib/ui/toasts.svelte.ts';

type Form = { open: boolean; saving: { error?: string } };

/** A dialog that was closed while its work was under way can't say why that failed. */
export function tellMissedFailure({ open, saving: { error } }: Form) {
	if (!open && error) toastStore.add(error, 'error');
}
