import { authStore } from '../auth/auth-state.svelte.ts';
import { toastStore } from '../ui/toasts.svelte.ts';
import type { Atom } from './atom.ts';
import { messageOf } from '../api/refusal.ts';
import { captureOutbox, type CaptureInput } from './outbox.ts';

export type CapturedEvent = CustomEvent<{ atoms: Atom[] }>;

/** What was typed when a panel went, so that a slip of the finger loses no thought */
let unsent = '';
authStore.onUserChange(() => (unsent = ''));

/** Takes a thought to the outbox and tells what became of it. */
export class CaptureForm {
	text = $state(unsent);
	error = $state('');
	/** What it is doing; empty while it is free */
	busyLabel = $state('');
	#oncaptured: (event: CapturedEvent) => void;
	#outbox: Pick<typeof captureOutbox, 'submit' | 'flush'>;
	#signInId = authStore.signInId;
	#userId = authStore.user?.id;

	constructor(
		oncaptured: (event: CapturedEvent) => void,
		outbox: Pick<typeof captureOutbox, 'submit' | 'flush'> = captureOutbox
	) {
		this.#oncaptured = oncaptured;
		this.#outbox = outbox;
	}

	clear() {
		this.text = '';
		this.error = '';
	}

	/** The panel goes: what it held unsent waits for the next one. */
	leave() {
		if (!this.#ownerHasGone() && !this.busyLabel) unsent = this.text;
	}

	async submitText() {
		const text = this.text.trim();
		if (text) await this.#submit({ mode: 'text', text }, 'Processing...');
		else this.error = 'Please enter some text';
	}

	async submitVoice(audio: Blob) {
		await this.#submit({ mode: 'voice', audio }, 'Saving...');
	}

	/** Sends what waits on the device from earlier. */
	async flush() {
		try {
			const outcomes = await this.#outbox.flush();
			const sent = outcomes.filter(({ kind }) => kind === 'processed' || kind === 'stored').length;
			if (sent === 0 || this.#ownerHasGone()) return;
			toastStore.add(`Sent ${sent} saved capture${sent === 1 ? '' : 's'}.`, 'success');
			announce([]);
		} catch (failure) {
			console.error('Sending saved captures failed:', failure);
		}
	}

	async #submit(input: CaptureInput, label: string) {
		if (!this.#ownerHasGone()) this.#userId = authStore.user?.id;
		// A recording that ends with the sign-in waits for its owner; nobody's would go to the next person
		else if (this.#userId === undefined) return;
		this.busyLabel = label;
		this.error = '';
		try {
			const outcome = await this.#outbox.submit({ ...input, userId: this.#userId });
			if (this.#ownerHasGone()) return;
			if (outcome.kind === 'refused')
				throw new Error(
					outcome.status === 413 ? 'Audio too long. Please try a shorter recording.' : outcome.error
				);

			this.text = '';
			if (outcome.kind === 'processed') {
				toastStore.add('Capture processed successfully', 'success');
				const { atoms } = outcome;
				this.#oncaptured(new CustomEvent('captured', { detail: { atoms } }));
				announce(atoms);
			} else toastStore.add(notYetProcessed[outcome.kind], 'info', 8000);
		} catch (failure) {
			console.error('Upload error:', failure);
			toastStore.add(messageOf(failure, 'Failed to process capture'), 'error', 8000);
		} finally {
			this.busyLabel = '';
		}
	}

	#ownerHasGone = () => this.#signInId !== authStore.signInId;
}

const notYetProcessed = {
	stored: "Saved. It's still being processed and will appear in Flow.",
	'saved-on-device': "Saved on this device. We'll send it when the connection is back."
};

const announce = (atoms: Atom[]) =>
	window.dispatchEvent(new CustomEvent('capture-completed', { detail: { atoms } }));
