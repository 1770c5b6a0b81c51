import { authStore } from '../auth/auth-state.svelte.ts';
import { local } from '../storage.ts';
import { toastStore } from '../ui/toasts.svelte.ts';
import type { Atom } from './atoms/atom.ts';
import { messageOf } from '../api/refusal.ts';
import { captureOutbox, type CaptureInput } from './outbox/outbox.ts';

export type CapturedEvent = CustomEvent<{ atoms: Atom[] }>;

/** A typed thought that the backend has refused, but that waits on the device */
type Refused = { text: string; clientCaptureId: string };

/** What was typed when a panel or the whole page went, so that a slip loses no thought. */
type Unsent = { text: string; refused?: Refused };
const unsentKey = (userId: number) => `unsent_thought_${userId}`;

/** Takes a thought to the outbox and tells what became of it. */
export class CaptureForm {
	text = $state('');
	error = $state('');
	/** What it is doing; empty while it is free */
	busyLabel = $state('');
	#oncaptured: (event: CapturedEvent) => void;
	#outbox: Pick<typeof captureOutbox, 'submit' | 'flush'>;
	#signInId = authStore.signInId;
	#userId = authStore.user?.id;
	#refused?: Refused;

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

	/** The panel is there, and runs this again once its user is known. */
	arrive() {
		this.#noteOwner();
		if (!this.text) this.#takeUnsent();
		return this.flush();
	}

	/** The panel goes: what it held unsent waits for its owner's next one. */
	leave() {
		if (this.busyLabel || !this.text.trim() || this.#userId === undefined) return;
		const unsent: Unsent = { text: this.text, refused: this.#refused };
		local.set(unsentKey(this.#userId), JSON.stringify(unsent));
	}

	async submitText() {
		const text = this.text.trim();
		if (!text) {
			this.error = 'Please enter some text';
			return;
		}
		const clientCaptureId =
			this.#refused?.text === text ? this.#refused.clientCaptureId : undefined;
		await this.#submit({ mode: 'text', text, clientCaptureId }, 'Processing...');
	}

	submitVoice = (audio: Blob) => this.#submit({ mode: 'voice', audio }, 'Saving...');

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
		this.#noteOwner();
		// A recording that ends with the sign-in waits for its owner; nobody's would go to the next person
		if (this.#ownerHasGone() && this.#userId === undefined) return;
		this.busyLabel = label;
		this.error = '';
		try {
			const outcome = await this.#outbox.submit({ ...input, userId: this.#userId });
			if (this.#ownerHasGone()) return;
			if (outcome.kind === 'refused') {
				const { clientCaptureId } = outcome;
				if (input.text) this.#refused = { text: input.text, clientCaptureId };
				throw new Error(
					outcome.status === 413 ? 'Audio too long. Please try a shorter recording.' : outcome.error
				);
			}

			this.text = '';
			this.#refused = undefined;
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

	#takeUnsent() {
		if (this.#userId === undefined) return;
		const key = unsentKey(this.#userId);
		const unsent = local.getJson(key) as Partial<Unsent> | null;
		local.remove(key);
		this.text = typeof unsent?.text === 'string' ? unsent.text : '';
		this.#refused = unsent?.refused;
	}

	#ownerHasGone = () => this.#signInId !== authStore.signInId;

	#noteOwner() {
		if (!this.#ownerHasGone()) this.#userId = authStore.user?.id;
	}
}

const notYetProcessed = {
	stored: "Saved. It's still being processed and will appear in Flow.",
	'saved-on-device': "Saved on this device. We'll send it when the connection is back."
};

const announce = (atoms: Atom[]) =>
	window.dispatchEvent(new CustomEvent('capture-completed', { detail: { atoms } }));
