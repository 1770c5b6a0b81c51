import type { OpenContract } from '../open-contract.svelte.ts';
import * as contractRequests from '../requests.ts';

type Requests = Pick<typeof contractRequests, 'sendMessage' | 'approve' | 'reject' | 'clearChat'>;

/** What the assistant is asked, and what becomes of its proposals. */
export class ContractChat {
	sending = $state(false);
	/** The message whose approval or rejection is under way */
	processing = $state<number>();
	readonly #contract: OpenContract;
	readonly #requests: Requests;

	constructor(contract: OpenContract, requests: Requests = contractRequests) {
		this.#contract = contract;
		this.#requests = requests;
	}

	/** Answers whether the message has arrived. */
	async send(text: string): Promise<boolean> {
		const { conversation, id } = this.#contract;
		conversation.report.clear();
		const said = conversation.say('user', text);
		if (!id) {
			conversation.say('assistant', 'Please select a contract type first.');
			return true;
		}
		const timesSaid = this.#timesSaid(text);
		this.sending = true;
		try {
			const reply = await this.#contract.withSavedText(() => this.#requests.sendMessage(id, text));
			const content = reply.ai_response || reply.change_description || 'Changes applied.';
			conversation.say('assistant', content, {
				id: reply.message_id,
				diffPreview: reply.diff_preview,
				stagedForCommit: reply.staged_for_commit ?? false
			});
			const { updated_markdown, version } = reply;
			if (updated_markdown && updated_markdown !== this.#contract.text)
				this.#contract.replace(updated_markdown, version);
			return true;
		} catch (error) {
			console.error('Failed to send chat message:', error);
			// Only the answer got lost: by now the backend's own notes stand here
			const isNoted = !conversation.messages.includes(said);
			if (isNoted && this.#timesSaid(text) >= timesSaid) return true;
			conversation.unsay(said);
			conversation.report.fail('Could not send that message. Try again.');
			return false;
		} finally {
			this.sending = false;
		}
	}

	#timesSaid = (text: string) =>
		this.#contract.conversation.messages.filter(
			({ role, content }) => role === 'user' && content === text
		).length;

	/** Fails with what kept the changes out of the contract. */
	async approve(messageId: number, commitMessage: string) {
		try {
			await this.#decide(messageId, 'Changes approved and saved as a new version.', (id, load) =>
				this.#contract.withSavedText(() =>
					this.#requests.approve(id, messageId, commitMessage).then(load)
				)
			);
		} catch (error) {
			console.error('Failed to approve changes:', error);
			throw error;
		}
	}

	async reject(messageId: number) {
		const { report } = this.#contract.conversation;
		report.clearFailure();
		try {
			await this.#decide(messageId, 'Changes rejected and reverted.', (id, load) =>
				this.#contract.withoutTyped(() => this.#requests.reject(id, messageId).then(load))
			);
		} catch (error) {
			console.error('Failed to reject changes:', error);
			report.fail('Could not reject those changes.');
		}
	}

	async #decide(
		messageId: number,
		done: string,
		request: (id: number, load: () => Promise<boolean>) => Promise<boolean>
	) {
		if (this.processing !== undefined) return;
		this.processing = messageId;
		try {
			const isLoaded = await request(this.#contract.id!, () => this.#contract.load());
			if (isLoaded) this.#contract.conversation.report.succeed(done);
		} finally {
			this.processing = undefined;
		}
	}

	async clear() {
		const { conversation, id } = this.#contract;
		conversation.report.clearFailure();
		try {
			await this.#requests.clearChat(id!);
			conversation.messages = [];
			conversation.report.succeed('Chat history cleared.');
		} catch (error) {
			console.error('Failed to clear chat history:', error);
			conversation.report.fail('Could not clear the chat history.');
		}
	}
}
