import type { EntityMention } from '#lib/assistant/chat.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import type { AssistantStore } from './assistant-store.svelte.ts';

type Draft = { text: string; mentions: EntityMention[] };

const blank: Draft = { text: '', mentions: [] };

/** The beginning of a question about a meeting, which is mentioned in it. */
export const aboutMeeting = (id: string, title: string): Draft => ({
	text: title ? `About the meeting "${title}" (meeting ${id}): ` : `About meeting ${id}: `,
	mentions: [{ id: Number(id), type: 'meeting' }]
});

/** What the user writes to the assistant. Made with its component. */
export class Composer {
	readonly form: UnsentForm<Draft>;
	readonly #store: AssistantStore;

	/** Each place keeps its own half-typed text. */
	constructor(store: AssistantStore, place: string, prepared?: Draft) {
		this.#store = store;
		this.form = new UnsentForm(`unsent_assistant_${place}`, blank);
		if (prepared && !this.form.fields.text) this.form.edit(prepared);
	}

	get canSend() {
		return !!this.form.fields.text.trim() && !this.#store.sendingMessage && !this.form.saving.busy;
	}

	sendComposerMessage = async () => {
		if (!this.canSend) return;
		await this.form.send(
			({ text, mentions }) => {
				// What a link had prepared is said now
				this.form.edit(blank);
				if (this.#isInBranch) this.form.fields.mentions = mentions;
				return this.#deliver(text.trim(), mentions);
			},
			{ atOnce: true }
		);
	};

	/** Sends a given text past what is being written, or puts it below that while a reply is coming. */
	say = async (text: string) => {
		const { latest } = this.#store.chat;
		// The second half of a double click
		if (latest?.busy && latest.question.content === text) return;
		if (!this.#store.sendingMessage && (await this.#deliver(text, []))) return;
		const { fields } = this.form;
		fields.text = fields.text.trim() ? `${fields.text}\n${text}` : text;
	};

	get #isInBranch() {
		return !!this.#store.atom?.branches.open;
	}

	#deliver(text: string, mentions: EntityMention[]): Promise<boolean> {
		if (this.#isInBranch) return this.#store.sendBranchMessage(text);
		return this.#store.sendMessage(text, mentions);
	}
}
