import type { FlowItemType } from '../workflow.ts';

export type EntryKind = Extract<FlowItemType, 'note' | 'thought' | 'decision' | 'artifact'>;

/** Both answer whether it worked. The page says what went wrong. */
export type SendActions = {
	onAddEntry: (kind: EntryKind, text: string) => Promise<boolean>;
	onAskAssistant: (text: string) => Promise<boolean>;
};

/** What is being written in the drawer. It stays when the drawer closes, or shows another task. */
export class WorkspaceDraft {
	kind = $state<EntryKind>('note');
	target = $state<'team' | 'assistant'>('team');
	text = $state('');
	sending = $state(false);

	get canSend() {
		return !this.sending && this.text.trim() !== '';
	}

	async send({ onAddEntry, onAskAssistant }: SendActions) {
		if (!this.canSend) return;
		const typed = this.text;
		const text = typed.trim();
		this.sending = true;
		this.text = '';
		let sent = false;
		try {
			sent = await (this.target === 'assistant'
				? onAskAssistant(text)
				: onAddEntry(this.kind, text));
		} finally {
			this.sending = false;
			if (!sent) this.text ||= typed;
		}
	}
}
