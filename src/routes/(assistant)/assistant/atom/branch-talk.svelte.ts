import { messageOf } from '#lib/api/refusal.ts';
import type { BranchMessage } from '#lib/assistant/branch-talk.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { UnansweredMessages } from '../chat/unanswered.ts';
import type * as atomRequests from './requests.ts';

/** A message that isn't known to be stored yet */
class Sent {
	readonly message: BranchMessage;
	/** How many messages were stored before it */
	readonly after: number;
	error = $state('');

	constructor(content: string, after: number, error = '') {
		this.message = { role: 'user', content, created_at: new Date().toISOString() };
		this.after = after;
		this.error = error;
	}

	isIn = (stored: BranchMessage[]) =>
		stored
			.slice(this.after)
			.some(({ role, content }) => role === 'user' && content === this.message.content);
}

/** The side conversation of one branch. */
export class BranchTalk {
	readonly id: string;
	readonly stored: Latest<BranchMessage[]>;
	#sent = $state.raw<Sent[]>([]);
	readonly #requests: typeof atomRequests;
	readonly #unanswered = new UnansweredMessages();

	readonly #open = $derived(this.#sent.filter((sent) => !sent.isIn(this.stored.data ?? [])));
	readonly messages = $derived.by(() => [
		...(this.stored.data ?? []),
		...this.#open.map(({ message }) => message)
	]);
	/** A message waits for its answer */
	readonly isWaiting = $derived(this.#open.some(({ error }) => !error));
	/** The last message that got no answer */
	readonly failed = $derived(this.#open.findLast(({ error }) => error));

	constructor(id: string, requests: typeof atomRequests) {
		this.id = id;
		this.#requests = requests;
		this.stored = new Latest(() => requests.listBranchMessages(id));
		const left = this.#unanswered.find(`branch_${id}`);
		if (left) this.#sent = [new Sent(left.input.content, left.after ?? 0, left.error)];
	}

	load = async () => {
		if (await this.stored.load()) this.#keepUnanswered();
	};

	/** Answers whether the message got an answer. */
	async send(content: string, signal: AbortSignal): Promise<boolean> {
		const sent = new Sent(content, this.stored.data?.length ?? 0);
		this.#sent = [...this.#sent, sent];
		return this.#post(sent, signal);
	}

	/** Its answer alone may have got lost, so first it is looked for. */
	async retry(signal: AbortSignal): Promise<boolean> {
		const { failed } = this;
		if (!failed) return false;
		failed.error = '';
		return this.#post(failed, signal, async () => {
			this.stored.cancel(await this.#requests.listBranchMessages(this.id));
			return failed.isIn(this.stored.data!);
		});
	}

	async #post(sent: Sent, signal: AbortSignal, isThere = async () => false): Promise<boolean> {
		const { message } = sent;
		try {
			if (await isThere()) return true;
			const answer = await this.#requests.sendBranchMessage(this.id, message.content, signal);
			const { role, content } = answer.message;
			const reply = { role, content, created_at: new Date().toISOString() };
			const { data } = this.stored;
			this.#sent = this.#sent.filter((other) => other !== sent);
			// What is being loaded may be older than this, and what was loaded may hold half of it
			if (data && !sent.isIn(data)) this.stored.cancel([...data, message, reply]);
			else void this.load();
			return true;
		} catch (failure) {
			if (signal.aborted) return false;
			sent.error = messageOf(failure, 'Failed to send branch message');
			console.error('[AssistantStore] Failed to send branch message', failure);
			return false;
		} finally {
			this.#keepUnanswered();
		}
	}

	#keepUnanswered() {
		const { message, after, error = '' } = this.failed ?? {};
		this.#unanswered.keep(
			`branch_${this.id}`,
			message && { input: { content: message.content }, after, error }
		);
	}
}
