import { prefersReducedMotion } from 'svelte/motion';
import type { FlowItem, FlowItemType, TaskAttachment } from '#lib/tasks/workflow.ts';
import { track } from '#lib/tracker.ts';
import type { OpenTask } from '../open-task.svelte.ts';
import { createEntry, requestReply } from '../requests.ts';
import { allTypes } from './entry-types.ts';
import { threadFlowItems } from './threads.ts';

const backend = { createEntry, requestReply };

/** What is open and half written at one entry, as long as the page lives. */
export class EntryView {
	isReplying = $state(false);
	reply = $state('');
	isEditingDraft = $state(false);
	draft = $state('');
	/** The suggested actions are out of the way */
	isDismissed = $state(false);
	/** A reply that has arrived, while the assistant's answer to it hasn't */
	sent?: { text: string; entry: FlowItem };
}

/** The talk about the task with the team and the assistant. */
export class Conversation {
	selected = $state.raw<FlowItemType[]>(allTypes);
	asksAssistant = $state(false);
	text = $state('');
	kind = $state<FlowItemType>('note');
	files = $state.raw<File[]>([]);
	question = $state('');
	questionBox?: HTMLElement;
	#open: OpenTask;
	#backend: typeof backend;
	#views = new Map<number, EntryView>();

	constructor(open: OpenTask, requests = backend) {
		this.#open = open;
		this.#backend = requests;
	}

	readonly threads = $derived.by(() =>
		threadFlowItems(this.#open.entries).filter(({ entry }) => this.selected.includes(entry.type))
	);

	viewOf({ id }: FlowItem): EntryView {
		const view = this.#views.get(id) ?? new EntryView();
		this.#views.set(id, view);
		return view;
	}

	toggleType(type: FlowItemType) {
		this.selected = this.selected.includes(type)
			? this.selected.filter((other) => other !== type)
			: [...this.selected, type];
	}

	/** Prepares a question, whichever box is shown; only the assistant's own is worth leading to. */
	nudge = () => {
		this.question = 'Quick checkpoint: what should we do next?';
		this.questionBox?.focus({ preventScroll: true });
		this.questionBox?.scrollIntoView({
			behavior: prefersReducedMotion.current ? 'auto' : 'smooth',
			block: 'center'
		});
	};

	addFiles = (files: File[]) => (this.files = [...this.files, ...files]);

	async postFlowEntry(upload: (files: File[]) => Promise<TaskAttachment[]>) {
		const { text, kind: type, files } = this;
		if (this.#open.busy || (!text.trim() && !files.length)) return;
		await this.#open.during(async () => {
			const attachments = await upload(files);
			if (files.length && !attachments.length) {
				this.#open.error = 'Could not upload the attachment, so the update was not sent.';
				return;
			}
			const content = text.trim() || (attachments.length === 1 ? 'Attachment' : 'Attachments');
			const extra_data = attachments.length ? { attachments } : null;
			const entry = await this.#backend.createEntry(this.#open.id, { type, content, extra_data });
			this.#open.addEntries(entry);
			track('flow_add', { type });
			this.text = '';
			// A picture may have been pasted meanwhile
			this.files = this.files.filter((file) => !files.includes(file));
		}, 'Failed to add flow item');
	}

	async askAssistant() {
		if (this.#open.busy || !this.question.trim()) return;
		await this.#open.during(async () => {
			this.#open.addEntries(await this.#backend.requestReply(this.#open.id, this.question));
			track('flow_ai_reply', {});
		}, 'Failed to ask assistant');
	}

	async replyToEntry(entry: FlowItem) {
		const view = this.viewOf(entry);
		const text = view.reply.trim();
		if (this.#open.busy || !text) return;
		const { id } = this.#open;
		await this.#open.during(async () => {
			if (view.sent?.text !== text) {
				const reply = { type: 'note', content: text, parent_flow_item_id: entry.id } as const;
				view.sent = { text, entry: await this.#backend.createEntry(id, reply) };
			}
			const added = [view.sent.entry];
			if (entry.type === 'ai_suggestion') {
				const message = `Replying to AI suggestion:\n${entry.content}\n\nUser says: ${text}`;
				added.push(await this.#backend.requestReply(id, message));
			}
			this.#open.addEntries(...added);
			view.sent = undefined;
			// Somebody may have gone on writing
			if (view.reply.trim() === text) {
				view.reply = '';
				view.isReplying = false;
			}
			track('flow_reply', {});
		}, 'Failed to reply to this suggestion');
	}
}
