/*
 * Carries the chat beside a contract: messages go to the assistant, and its proposals are approved
 * or rejected. The conversation and the text belong to the open contract, which this class changes
 * through its methods. Both decisions share one path that sends the request and then loads the
 * contract again.
 */
import type { OpenContract } from '../open-contract.svelte.ts';
import * as contractRequests from '../requests.ts';

type Requests = Pick<typeof contractRequests, 'sendMessage' | 'approve' | 'reject' | 'clearChat'>;

/** What the assistant is asked, and what becomes of its proposals. */
export class ContractChat {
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
		// The object itself is kept, as unsay and hasWorked recognise the message by identity and
		// not by its text.
		const said = conversation.say('user', text);
		if (!id) {
			conversation.say('assistant', 'Please select a contract type first.');
			return true;
		}
		// Counted with the new message included. If "ok" was said once before, this is 2, and a
		// history taken from the backend must hold "ok" twice to prove that this one arrived.
		const timesSaid = this.#timesSaid(text);
		// The backend's own notes stand here once it has answered
		const hasWorked = () =>
			!conversation.messages.includes(said) && this.#timesSaid(text) >= timesSaid;
		try {
			await this.#contract.withSavedText(async () => {
				const reply = await this.#requests.sendMessage(id, text);
				// An empty reply is passed over like a missing one, down to the fixed sentence.
				const content = reply.ai_response || reply.change_description || 'Changes applied.';
				conversation.say('assistant', content, {
					id: reply.message_id,
					diffPreview: reply.diff_preview,
					stagedForCommit: reply.staged_for_commit ?? false
				});
				const { updated_markdown, version } = reply;
				// The text is replaced only when the assistant really changed it.
				if (updated_markdown && updated_markdown !== this.#contract.text)
					this.#contract.replace(updated_markdown, version);
			}, hasWorked);
			return true;
		} catch (error) {
			console.error('Failed to send chat message:', error);
			// Takes back the unsent message, so that trying again doesn't show it twice.
			conversation.unsay(said);
			conversation.report.fail('Could not send that message. Try again.');
			return false;
		}
	}

	#timesSaid = (text: string) =>
		this.#contract.conversation.messages.filter(
			({ role, content }) => role === 'user' && content === text
		).length;

	/** Fails with what kept the changes out of the contract. */
	async approve(messageId: number, commitMessage: string) {
		try {
			await this.#decide(
				messageId,
				'Changes approved and saved as a new version.',
				'withSavedText',
				(id) => this.#requests.approve(id, messageId, commitMessage)
			);
		} catch (error) {
			console.error('Failed to approve changes:', error);
			// Logged and passed on, since the caller is to show the reason; reject reports its
			// failure in the conversation instead.
			throw error;
		}
	}

	async reject(messageId: number) {
		const { report } = this.#contract.conversation;
		report.clearFailure();
		try {
			await this.#decide(messageId, 'Changes rejected and reverted.', 'withoutTyped', (id) =>
				this.#requests.reject(id, messageId)
			);
		} catch (error) {
			console.error('Failed to reject changes:', error);
			report.fail('Could not reject those changes.');
		}
	}

	async #decide(
		messageId: number,
		done: string,
		how: 'withSavedText' | 'withoutTyped',
		request: (id: number) => Promise<unknown>
	) {
		// One decision at a time: a second call returns quietly without sending anything.
		if (this.processing !== undefined) return;
		this.processing = messageId;
		const { conversation, id } = this.#contract;
		try {
			// The contract is loaded only after the request has succeeded.
			const isLoaded = await this.#contract[how](
				() => request(id!).then(() => this.#contract.load()),
				() => conversation.isDecided(messageId)
			);
			// Only an exact false holds the success message back; undefined counts as done.
			if (isLoaded !== false) conversation.report.succeed(done);
		} finally {
			// Also cleared after a failure, or the check at the top would block every later
			// decision.
			this.processing = undefined;
		}
	}

	async clear() {
		const { conversation, id } = this.#contract;
		conversation.report.clearFailure();
		try {
			await this.#requests.clearChat(id!);
			// Emptied only once the backend has cleared its own history, so a failure leaves the
			// messages standing.
			conversation.messages = [];
			conversation.report.succeed('Chat history cleared.');
		} catch (error) {
			console.error('Failed to clear chat history:', error);
			conversation.report.fail('Could not clear the chat history.');
		}
	}
}
