import { messageOf } from '../../api/refusal.ts';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { isDialogOpen } from '../../ui/dialogs/dialog-layers.ts';
import { toastStore } from '../../ui/messages/toasts.svelte.ts';
import { Visit } from '../../visit.ts';

export const failureText = (label: string, error: unknown) =>
	`${label} failed: ${messageOf(error, 'something unexpected happened.')}`;

type Circumstances = {
	/** The name of what is changed: whoever changed it hears of a failure wherever they are by then */
	changing?: string;
	/** Says no once the result, or its absence, means nothing any more */
	isWanted?: () => boolean;
};

/** The requests of a page that has one place for what went wrong; whatever succeeds clears it. */
export class Attempts {
	error = $state('');
	/** Once it is over, nothing is applied to the page any more. */
	readonly visit = new Visit();

	/**
	 * Answers whether it worked. `apply` gets the result. Nothing counts once somebody else has
	 * signed in.
	 */
	async run<Result>(
		label: string,
		request: () => Promise<Result>,
		apply?: (result: Result) => void,
		{ changing, isWanted = () => true }: Circumstances = {}
	): Promise<boolean> {
		const { signInId } = authStore;
		const isLate = () => signInId !== authStore.signInId || !isWanted();
		let result: Result;
		try {
			result = await request();
		} catch (error) {
			if (!isLate()) this.#tell(failureText(label, error), changing);
			return false;
		}
		if (isLate()) return false;
		if (this.visit.isOver) return true;
		this.error = '';
		apply?.(result);
		return true;
	}

	#tell(failure: string, changing?: string) {
		const show = () => {
			this.error = failure;
			// Nobody sees the page's own line behind a dialog
			if (isDialogOpen()) toastStore.add(failure, 'error');
		};
		if (changing !== undefined) this.visit.report(changing, failure, show);
		else if (!this.visit.isOver) show();
	}
}
