import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { Visit } from '#lib/visit.ts';

type Form = { open: boolean; saving: { error?: string } };

/** A dialog that was closed while its work was under way can't say why that failed. */
export function tellMissedFailure({ open, saving: { error } }: Form, visit: Visit) {
	if (!error) return;
	visit.report('New contract', error, () => {
		if (!open) toastStore.add(error, 'error');
	});
}
