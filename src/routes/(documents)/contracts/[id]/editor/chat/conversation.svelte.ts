import type { ContractChatEntry, ContractDiffPreview } from '#lib/documents/contract-editor.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { SAVED_DISPLAY_MS } from '#lib/ui/messages/save-state.svelte.ts';

export type ContractChatMessage = {
	/** Of the backend; absent on what was only said here */
	id?: number;
	role: ContractChatEntry['role'];
	content: string;
	/** Of the backend, or of this device */
	timestamp: string | Date;
	diffPreview?: ContractDiffPreview | null;
	suggestedChangesDiff?: string | null;
	/** Carries a proposal that waits for approval */
	stagedForCommit?: boolean;
};

/** What stands beside the contract: what was said, and what became of the latest step. */
export class Conversation {
	messages = $state.raw<ContractChatMessage[]>([]);
	readonly report = new StepReport(SAVED_DISPLAY_MS);

	say(
		role: ContractChatMessage['role'],
		content: string,
		proposal: Partial<ContractChatMessage> = {}
	): ContractChatMessage {
		const message = { role, content, timestamp: new Date(), ...proposal };
		this.messages = [...this.messages, message];
		return message;
	}

	unsay(message: ContractChatMessage) {
		this.messages = this.messages.filter((other) => other !== message);
	}

	/** Whether the message's proposal waits for nobody any more */
	isDecided(messageId: number): boolean {
		return this.messages.some(({ id, stagedForCommit }) => id === messageId && !stagedForCommit);
	}

	/** What the backend has noted replaces what is here. */
	take(history: ContractChatEntry[] | null | undefined) {
		this.messages = (history ?? []).map((entry) => ({
			id: entry.id,
			role: entry.role,
			content: entry.content,
			timestamp: entry.timestamp ?? entry.created_at ?? new Date(),
			suggestedChangesDiff: entry.suggested_changes_diff,
			stagedForCommit: entry.staged_for_commit ?? false
		}));
	}
}
