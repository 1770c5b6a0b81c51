import { UnsentForm } from '../../unsent-form.svelte.ts';
import type { FlowItemType } from '../workflow.ts';

export type EntryKind = Extract<FlowItemType, 'note' | 'thought' | 'decision' | 'artifact'>;

/** Both answer whether it worked. The page says what went wrong. */
export type SendActions = {
	onAddEntry: (kind: EntryKind, text: string) => Promise<boolean>;
	onAskAssistant: (text: string) => Promise<boolean>;
};

type Fields = { text: string; kind: EntryKind; target: 'team' | 'assistant' };

/** What is being written in the drawer. It stays when the drawer closes, or shows another task. */
export class WorkspaceDraft {
	readonly #form = new UnsentForm<Fields>('unsent_task_entry', {
		text: '',
		kind: 'note',
		target: 'team'
	});

	get fields(): Fields {
		return this.#form.fields;
	}
	get sending() {
		return this.#form.saving.busy;
	}
	get canSend() {
		return !this.sending && this.fields.text.trim() !== '';
	}

	choose(choice: Partial<Pick<Fields, 'kind' | 'target'>>) {
		const { text } = this.fields;
		// As the form's own values they stay when the text has gone
		this.#form.edit({ ...this.fields, ...choice, text: '' });
		Object.assign(this.fields, choice, { text });
	}

	async send({ onAddEntry, onAskAssistant }: SendActions) {
		if (!this.canSend) return;
		await this.#form.send(
			({ text, kind, target }) =>
				target === 'assistant' ? onAskAssistant(text.trim()) : onAddEntry(kind, text.trim()),
			{ atOnce: true }
		);
	}
}
