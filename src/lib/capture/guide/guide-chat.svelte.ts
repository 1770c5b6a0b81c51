/*
 * Runs a conversation about one atom: a message goes out, the reply streams into a placeholder,
 * and if the stream fails or holds a proposal, the same query is asked again without streaming.
 * That plain answer brings the ids that accepting needs. Waiting work remembers the
 * `#conversation` object it began with and compares it afterwards, so opening or closing the guide
 * voids late answers.
 */
import type { GuideProposal, GuideQuery } from '../atoms/atom.ts';
import { extractConversational, parseGuideProposal } from './guide-reply.ts';
import * as guideRequests from './guide-requests.ts';

export type GuideMessage = {
	id: string;
	role: 'user' | 'assistant';
	content: string;
	timestamp: string;
	proposal?: GuideProposal | null;
};

/** The atom store, as far as the guide needs it. */
export type GuideHost = {
	error: string | null;
	attempt(fallback: string, work: () => Promise<void>): Promise<unknown>;
	requireSignIn(): void;
	removeAtom(atomId: string): void;
};

/** The conversation with the backend's assistant about one atom. */
export class GuideChat {
	isOpen = $state(false);
	activeAtomId = $state<string | null>(null);
	/**
	 * Raw state notices a new array, not a change inside the old one, so updates have to replace
	 * the list.
	 */
	messages = $state.raw<GuideMessage[]>([]);
	pendingProposal = $state.raw<GuideProposal | null>(null);
	conversationId = $state<string | null>(null);
	signalId = $state<string | null>(null);
	/**
	 * A count, since requests may overlap: with two under way, the end of the first leaves 1 and
	 * `loading` stays true.
	 */
	#underWay = $state(0);
	/** Replaced with each conversation: a late answer to an earlier one changes nothing */
	#conversation = {};
	#host: GuideHost;
	#requests: typeof guideRequests;

	constructor(host: GuideHost, requests = guideRequests) {
		this.#host = host;
		this.#requests = requests;
	}

	/** A message is being sent or a proposal accepted. */
	get loading() {
		return this.#underWay > 0;
	}

	openGuide(atomId: string, firstMessage?: string) {
		this.closeGuide();
		this.isOpen = true;
		this.activeAtomId = atomId;
		this.conversationId = null;
		this.signalId = null;
		// Comes last, so that the query carries the new atom and no conversation id from before.
		if (firstMessage) void this.sendGuideMessage(firstMessage);
	}

	closeGuide() {
		this.#conversation = {};
		this.isOpen = false;
		this.activeAtomId = null;
		this.messages = [];
		this.pendingProposal = null;
	}

	async sendGuideMessage(text: string) {
		if (!text.trim()) return;
		const conversation = this.#conversation;
		const query: GuideQuery = {
			message: text,
			conversation_id: this.conversationId,
			...(this.activeAtomId && { entity_type: 'atom', entity_id: this.activeAtomId })
		};
		const now = Date.now();
		const replyId = `msg-${now}`;
		this.messages = [
			...this.messages,
			message(`temp-${now}`, 'user', text, now),
			message(replyId, 'assistant', '', now)
		];
		await this.#run('Failed to send message', async () => {
			// A failed stream leaves `raw` undefined, which differs from an empty reply and leads
			// to the plain request below.
			const raw = await this.streamGuideResponse(query, replyId).catch((failure) => {
				console.warn('[FlowStore] Guide stream failed, falling back to blocking:', failure);
			});
			if (conversation !== this.#conversation) return;
			// A whole reply without a proposal is final and saves the second request.
			if (raw !== undefined && !parseGuideProposal(raw)) return;
			try {
				await this.reconcileWithBlocking(query, replyId);
			} catch (failure) {
				if (conversation !== this.#conversation) return;
				// A reply that has streamed in whole stays, without its proposal
				if (raw === undefined) this.messages = this.messages.filter(({ id }) => id !== replyId);
				throw failure;
			}
		});
	}

	/** Shows the reply word by word and answers its raw text. */
	async streamGuideResponse(query: GuideQuery, replyId: string): Promise<string> {
		const conversation = this.#conversation;
		let raw = '';
		for await (const piece of this.#requests.streamGuide(query)) {
			if (conversation !== this.#conversation) break;
			raw += piece;
			// Extracts from the whole text so far, not from the piece, because a tag may be split
			// between two pieces.
			this.#updateReply(replyId, { content: extractConversational(raw) });
		}
		return raw;
	}

	/** Fills the reply from the plain answer, which alone carries what accepting a proposal needs. */
	async reconcileWithBlocking(query: GuideQuery, replyId: string) {
		const conversation = this.#conversation;
		const answer = await this.#requests.askGuide(query);
		if (conversation !== this.#conversation) return;
		this.#updateReply(replyId, {
			...(answer.message !== undefined && { content: answer.message }),
			proposal: answer.proposal
		});
		// What the answer leaves out, or gives as null, keeps its former value.
		this.conversationId = answer.conversation_id ?? this.conversationId;
		this.signalId = answer.signal_id ?? this.signalId;
		this.pendingProposal = answer.proposal ?? this.pendingProposal;
	}

	async acceptProposal() {
		// Read before any waiting, so the commit and the removal concern the same atom even if the
		// guide moves on meanwhile.
		const { conversationId, signalId, activeAtomId } = this;
		if (!conversationId || !signalId) return;
		const conversation = this.#conversation;
		await this.#run('Failed to commit', async () => {
			this.#host.requireSignIn();
			const { committed } = await this.#requests.commitProposal(conversationId, signalId);
			if (!committed) return;
			// The commit holds whatever is open by now, so the atom goes in any case; closing is
			// left out if another conversation has begun.
			if (activeAtomId) this.#host.removeAtom(activeAtomId);
			if (conversation === this.#conversation) this.closeGuide();
		});
	}

	async #run(fallback: string, work: () => Promise<void>) {
		this.#underWay++;
		this.#host.error = null;
		// `attempt` has to resolve even when the work fails, or the count would never come down
		// again.
		await this.#host.attempt(fallback, work);
		this.#underWay--;
	}

	#updateReply(id: string, change: Partial<GuideMessage>) {
		this.messages = this.messages.map((other) =>
			other.id === id ? { ...other, ...change } : other
		);
	}
}

const message = (
	id: string,
	role: GuideMessage['role'],
	content: string,
	now: number
): GuideMessage => ({ id, role, content, timestamp: new Date(now).toISOString() });
