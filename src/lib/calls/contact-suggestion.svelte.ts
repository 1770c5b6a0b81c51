import { authStore } from '../auth/auth-state.svelte.ts';
import type { CallRequests } from './call-requests.ts';

type Suggested = { callId: number; displayName: string; existingContactName: string | null };

/** After a call with somebody who isn't a contact yet: the offer to keep them. */
export class ContactSuggestion {
	shown = $state.raw<Suggested | null>(null);
	#requests: CallRequests;

	constructor(requests: CallRequests) {
		this.#requests = requests;
		authStore.onUserChange(this.dismiss);
	}

	async check(callId: number) {
		const { signInId } = authStore;
		const answer = await this.#requests.suggestion(callId).catch(() => null);
		if (!answer?.suggested || !answer.display_name || signInId !== authStore.signInId) return;
		this.shown = {
			callId,
			displayName: answer.display_name,
			existingContactName: answer.existing_contact_name ?? null
		};
	}

	/** Answers whether the contact was kept. */
	async accept(): Promise<boolean> {
		const { shown } = this;
		if (!shown) return false;
		try {
			await this.#requests.acceptSuggestion(shown.callId);
		} catch {
			return false;
		}
		if (this.shown === shown) this.dismiss();
		return true;
	}

	dismiss = () => {
		this.shown = null;
	};
}
