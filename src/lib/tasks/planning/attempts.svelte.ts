import { messageOf } from '../../api/refusal.ts';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { isDialogOpen } from '../../ui/dialogs/dialog-layers.ts';
import { toastStore } from '../../ui/toasts.svelte.ts';

/** The requests of a page that has one place for what went wrong; whatever succeeds clears it. */
export class Attempts {
	error = $state('');

	/**
	 * Answers whether it worked. `apply` gets the result. Neither that nor a failure counts once
	 * `isWanted` says no, or somebody else has signed in.
	 */
	async run<Result>(
		label: string,
		request: () => Promise<Result>,
		apply?: (result: Result) => void,
		isWanted = () => true
	): Promise<boolean> {
		const { signInId } = authStore;
		const isLate = () => signInId !== authStore.signInId || !isWanted();
		let result: Result;
		try {
			result = await request();
		} catch (error) {
			if (isLate()) return false;
			this.error = `${label} failed: ${messageOf(error, 'something unexpected happened.')}`;
			// Nobody sees the page's own line behind a dialog
			if (isDialogOpen()) toastStore.add(this.error, 'error');
			return false;
		}
		if (isLate()) return false;
		this.error = '';
		apply?.(result);
		return true;
	}
}
