import { messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { createSaveState } from '#lib/ui/messages/save-state.svelte.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { answerOrOutcome } from '../lost-answer.ts';
import * as deletionRequests from './requests.ts';
import type { DeletionStatus } from './requests.ts';

type Requests = Pick<
	typeof deletionRequests,
	'fetchDeletionStatus' | 'requestDeletion' | 'cancelDeletion'
>;

/** The end of the account: a request that takes effect after a while. To be made with its component. */
export class AccountDeletion {
	/** What the backend said last, or what the person has decided since */
	readonly status: Latest<DeletionStatus>;
	dialogOpen = $state(false);
	confirmation = $state('');
	readonly cancelling = createSaveState();
	readonly #form = new UnsentForm('unsent_leaving_reason', { reason: '' });
	readonly #requests: Requests;

	constructor(requests: Requests = deletionRequests) {
		this.#requests = requests;
		this.status = new Latest(requests.fetchDeletionStatus);
	}

	get scheduledFor() {
		return this.status.data?.scheduled_for ?? null;
	}
	get confirmed() {
		return this.confirmation.trim().toUpperCase() === 'DELETE';
	}
	get fields() {
		return this.#form.fields;
	}
	get requesting() {
		return this.#form.saving;
	}

	openDialog() {
		this.dialogOpen = true;
	}

	closeDialog = () => {
		this.dialogOpen = false;
		this.confirmation = '';
		this.#form.discard();
		if (!this.cancelling.busy) this.cancelling.reset();
	};

	request = async () => {
		if (!this.confirmed) return;
		const answer = await this.#form.send(
			({ reason }) => this.#outcome(this.#requests.requestDeletion(reason), true),
			{ failure: 'Something went wrong' }
		);
		if (answer) this.status.cancel(answer);
	};

	cancel = async () => {
		if (this.cancelling.busy) return;
		this.cancelling.start();
		try {
			this.status.cancel(await this.#outcome(this.#requests.cancelDeletion(), false));
			this.cancelling.reset();
			this.closeDialog();
		} catch (failure) {
			this.cancelling.fail(messageOf(failure, 'Something went wrong'));
		}
	};

	#outcome = (change: Promise<DeletionStatus>, pending: boolean) =>
		answerOrOutcome(change, async () => {
			const now = await this.#requests.fetchDeletionStatus();
			return now.pending === pending ? now : undefined;
		});
}
