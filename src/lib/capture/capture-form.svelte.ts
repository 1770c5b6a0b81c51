import { messageOf } from '../api/refusal.ts';
import { authStore } from '../auth/auth-state.svelte.ts';
import { toastStore } from '../ui/messages/toasts.svelte.ts';
import type { Atom } from './atoms/atom.ts';
import { captureOutbox, type CaptureInput, type CaptureOutcome } from './outbox/outbox.ts';

export type CapturedEvent = CustomEvent<{ atoms: Atom[] }>;

type Outbox = Pick<typeof captureOutbox, 'submit' | 'flush' | 'keepDraft' | 'takeDraft' | 'letGo'>;

const NEXT_TRY_MS = 60_000;

const openForms = new Set<CaptureForm>();

/** A thought that was refused after its form had gone comes back in an empty one. */
const showFreeDrafts = () => openForms.forEach((form) => void form.open());

/** Takes a thought to the outbox, letter by letter, and tells what became of it. */
export class CaptureForm {
	error = $state('');
	/** What it is doing; empty while it is free */
	busyLabel = $state('');
	#text = $state('');
	#id = crypto.randomUUID() as string;
	#userId = authStore.userId;
	/** Settles once the device has the text */
	#kept = Promise.resolve();
	#oncaptured: (event: CapturedEvent) => void;
	#outbox: Outbox;

	constructor(oncaptured: (event: CapturedEvent) => void, outbox: Outbox = captureOutbox) {
		this.#oncaptured = oncaptured;
		this.#outbox = outbox;
	}

	get text() {
		return this.#text;
	}
	set text(text) {
		this.#text = text;
		if (!this.#userId) return;
		const draft = { clientCaptureId: this.#id, userId: this.#userId, text };
		this.#kept = this.#outbox.keepDraft(draft);
	}

	clear() {
		this.text = '';
		this.error = '';
	}

	/** Somebody sees it now: a thought that was left unfinished, or refused, goes on here. */
	async open() {
		openForms.add(this);
		const isFree = () => openForms.has(this) && !this.#text && !this.busyLabel;
		const draft = isFree() && (await this.#outbox.takeDraft());
		if (!draft) return;
		if (!isFree()) return this.#outbox.letGo(draft.clientCaptureId);
		this.#outbox.letGo(this.#id);
		this.#id = draft.clientCaptureId;
		this.#text = draft.text ?? '';
		this.error = draft.lastError ?? '';
	}

	/** Nobody sees it any more: its thought waits for its owner's next one. */
	async close() {
		openForms.delete(this);
		await this.#kept;
		if (!this.busyLabel) this.#outbox.letGo(this.#id);
	}

	async submitText() {
		const text = this.#text.trim();
		if (!text) {
			this.error = 'Please enter some text';
			return;
		}
		await this.#submit({ mode: 'text', text, clientCaptureId: this.#id }, 'Processing...');
	}

	submitVoice = (audio: Blob) => this.#submit({ mode: 'voice', audio }, 'Saving...');

	async #submit(input: CaptureInput, label: string) {
		const userId = this.#userId;
		// Nobody's capture would go to the next person
		if (!userId) return;
		this.busyLabel = label;
		this.error = '';
		try {
			await this.#kept;
			const outcome = await this.#outbox.submit({ ...input, userId });
			tryLater([outcome], this.#outbox);
			if (input.mode === 'text' && outcome.kind !== 'refused') this.#startAnew();
			// A recording that ended with the sign-in waits for its owner, and isn't the next person's news
			if (userId === authStore.userId) this.#tell(outcome);
		} catch (failure) {
			console.error('Upload error:', failure);
			toastStore.add(messageOf(failure, 'Failed to process capture'), 'error', 8000);
		}
		this.busyLabel = '';
		if (openForms.has(this)) return;
		await this.close();
		showFreeDrafts();
	}

	/** What stood here is safe with the outbox; the next thought has an id of its own. */
	#startAnew() {
		this.#outbox.letGo(this.#id);
		this.#id = crypto.randomUUID();
		this.#text = '';
	}

	#tell(outcome: CaptureOutcome) {
		if (outcome.kind === 'refused')
			throw new Error(
				outcome.status === 413 ? 'Audio too long. Please try a shorter recording.' : outcome.error
			);
		if (outcome.kind !== 'processed')
			return toastStore.add(notYetProcessed[outcome.kind], 'info', 8000);
		toastStore.add('Capture processed successfully', 'success');
		const { atoms } = outcome;
		this.#oncaptured(new CustomEvent('captured', { detail: { atoms } }));
		announce(atoms);
	}
}

const notYetProcessed = {
	stored: "Saved. It's still being processed and will appear in Flow.",
	'saved-on-device': "Saved on this device. We'll send it when the connection is back.",
	'kept-in-page': "This device couldn't save it. Keep this page open until it is sent."
};

const announce = (atoms: Atom[]) =>
	window.dispatchEvent(new CustomEvent('capture-completed', { detail: { atoms } }));

let nextTry: ReturnType<typeof setTimeout>;

/** The backend may take no captures while all else works, and then no event says when to go on. */
function tryLater(outcomes: CaptureOutcome[], outbox: Pick<Outbox, 'flush'>) {
	if (!outcomes.some(({ kind }) => kind === 'saved-on-device' || kind === 'kept-in-page')) return;
	clearTimeout(nextTry);
	nextTry = setTimeout(() => void sendSavedCaptures(outbox), NEXT_TRY_MS);
}

/** Sends what waits on the device, or in this page, from earlier. */
export async function sendSavedCaptures(outbox: Pick<Outbox, 'flush'> = captureOutbox) {
	const { userId } = authStore;
	try {
		const outcomes = await outbox.flush();
		tryLater(outcomes, outbox);
		if (userId !== authStore.userId) return;
		if (outcomes.some(({ kind }) => kind === 'refused')) showFreeDrafts();
		const sent = outcomes.filter(({ kind }) => kind === 'processed' || kind === 'stored').length;
		if (sent === 0) return;
		toastStore.add(`Sent ${sent} saved capture${sent === 1 ? '' : 's'}.`, 'success');
		announce([]);
	} catch (failure) {
		console.error('Sending saved captures failed:', failure);
	}
}
