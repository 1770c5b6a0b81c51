import type { ChatMessage, ChatMessageInput, ChatReply } from '#lib/assistant/chat.ts';
import { messageOf } from '#lib/api/refusal.ts';
import type * as chatRequests from './requests.ts';
import type { ChatId } from './requests.ts';
import type { Unanswered } from './unanswered.ts';

/** A message that isn't stored yet, or was a moment ago. Each word of a reply redraws it alone. */
class FreshMessage implements ChatMessage {
	/** Stays while the message takes its stored id, so that its place on the page does too */
	readonly key: number;
	id = $state(0);
	readonly role;
	readonly created_at = new Date().toISOString();
	content = $state('');
	payload = $state.raw<ChatMessage['payload']>();

	constructor(key: number, role: ChatMessage['role'], content = '') {
		this.key = this.id = key;
		this.role = role;
		this.content = content;
	}
}

export type ShownMessage = ChatMessage & { key?: number };

/** A message of the user's and the reply to it, from the press on. */
export class Exchange {
	readonly question: FreshMessage;
	reply = $state.raw<FreshMessage>();
	busy = $state(true);
	/** Why no reply came, neither as a stream nor in one piece */
	error = $state('');
	/** The reply came whole, and with it the ids under which both are stored */
	isStored = $state(false);
	/** The chat's last message at the press; older ones can't be this question */
	readonly #after?: number;
	readonly #input: ChatMessageInput;
	readonly #safe = Promise.withResolvers<boolean>();

	constructor(input: ChatMessageInput, after?: number) {
		this.question = new FreshMessage(Date.now(), 'user', input.content);
		this.#after = after;
		this.#input = input;
	}

	/** One that was left without a reply before a reload */
	static restore({ input, after, error }: Unanswered): Exchange {
		const exchange = new Exchange(input, after);
		exchange.busy = false;
		exchange.error = error;
		return exchange;
	}

	/** What is kept of it while there is no reply. Whoever finds it under way has left it behind. */
	get unanswered(): Unanswered | undefined {
		const error = this.busy ? 'The reply was interrupted.' : this.error;
		return error ? { input: this.#input, after: this.#after, error } : undefined;
	}

	/** Whether the words stand in their chat, as soon as that is certain. */
	get safe() {
		return this.#safe.promise;
	}

	/** Nobody has the message: its words go back to where they were written. */
	giveBack() {
		this.busy = false;
		this.#safe.resolve(false);
	}

	async run(requests: typeof chatRequests, chatId: ChatId, signal: AbortSignal) {
		try {
			this.#finish(
				await requests.streamReply(chatId, this.#input, signal, {
					ontaken: () => this.#safe.resolve(true),
					onwords: (text) => {
						this.#beginReply().content += text;
					}
				})
			);
		} catch (failure) {
			if (signal.aborted) return this.giveBack();
			console.warn('[AssistantStore] streaming send failed, falling back to blocking', failure);
			await this.#ask(() => requests.askPlainly(chatId, this.#input, signal), signal);
		}
	}

	/** The reply may be there, and only its way here have failed: then nothing is sent again. */
	askAgain(requests: typeof chatRequests, chatId: ChatId, signal: AbortSignal) {
		return this.#ask(async () => {
			const { messages } = await requests.listMessages(chatId);
			return this.#replyIn(messages) ?? requests.askPlainly(chatId, this.#input, signal);
		}, signal);
	}

	async #ask(forReply: () => Promise<ChatReply>, signal: AbortSignal) {
		this.busy = true;
		this.error = '';
		this.reply = undefined;
		try {
			this.#finish(await forReply());
		} catch (failure) {
			if (signal.aborted) return this.giveBack();
			this.error = messageOf(failure, 'Failed to send message');
			console.error('[AssistantStore]', this.error);
			this.busy = false;
		}
		this.#safe.resolve(true);
	}

	#beginReply() {
		return (this.reply ??= new FreshMessage(this.question.key + 1, 'assistant'));
	}

	#finish({ event_id, content, ...payload }: ChatReply) {
		Object.assign(this.#beginReply(), { id: event_id + 1, content, payload });
		this.question.id = event_id;
		this.isStored = true;
		this.busy = false;
	}

	/** Where the question stands among stored messages, or -1. */
	#placeIn(stored: ShownMessage[]): number {
		if (this.isStored) return stored.findIndex(({ id }) => id === this.question.id);
		const known = stored.findIndex(({ id }) => id === this.#after);
		const news = known < 0 ? stored.length - 2 : known + 1;
		return stored.findIndex(
			({ role, content }, i) => i >= news && role === 'user' && content === this.#input.content
		);
	}

	#replyIn(stored: ChatMessage[]): ChatReply | undefined {
		const place = this.#placeIn(stored);
		const [question, reply] = place < 0 ? [] : stored.slice(place);
		if (reply?.role !== 'assistant') return;
		const { content = '', payload } = reply;
		return { suggestions: [], ...payload, event_id: question!.id, content };
	}

	/** Whether stored messages hold it whole, so that nothing is left to do. */
	isAnsweredIn(stored: ShownMessage[]): boolean {
		const place = this.#placeIn(stored);
		return !this.busy && place >= 0 && stored[place + 1]?.role === 'assistant';
	}

	/** Stored messages with this exchange among them, each of its two messages once. */
	over = (stored: ShownMessage[]): ShownMessage[] => {
		if (this.isAnsweredIn(stored)) return stored;
		const place = this.#placeIn(stored);
		const own = this.reply ? [this.question, this.reply] : [this.question];
		if (place < 0) return [...stored, ...own];
		const count = stored[place + 1]?.role === 'assistant' ? 2 : 1;
		return [...stored.slice(0, place), ...own, ...stored.slice(place + count)];
	};
}
