import { prefersReducedMotion } from 'svelte/motion';
import { holdReload } from '#lib/busy.ts';
import { lastId, makeOnce } from '#lib/make-once.ts';
import type { FlowItem, FlowItemType, TaskAttachment } from '#lib/tasks/workflow.ts';
import { track } from '#lib/tracker.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { withReason, type OpenTask } from '../open-task.svelte.ts';
import { createEntry, fetchWorkflow, requestReply, type NewEntry } from '../requests.ts';
import { allTypes } from './entry-types.ts';
import { threadFlowItems } from './threads.ts';

const backend = { createEntry, fetchWorkflow, requestReply };

type Upload = (files: File[]) => Promise<TaskAttachment[]>;

type Reply = {
	text: string;
	/** The reply as it arrived, while the assistant's answer to it hasn't */
	stored: FlowItem | null;
};

export const noReply: Reply = { text: '', stored: null };

/** The talk about the task with the team and the assistant. Made with its component. */
export class Conversation {
	selected = $state.raw<FlowItemType[]>(allTypes);
	asksAssistant = $state(false);
	files = $state.raw<File[]>([]);
	readonly update;
	readonly question;
	questionBox?: HTMLElement;
	#open: OpenTask;
	#backend: typeof backend;
	/** What has arrived of files whose update hasn't */
	#uploaded = new WeakMap<File[], TaskAttachment[]>();

	constructor(open: OpenTask, requests = backend) {
		this.#open = open;
		this.#backend = requests;
		this.update = new UnsentForm(`unsent_update_${open.id}`, {
			text: '',
			kind: 'note' as FlowItemType
		});
		this.question = new UnsentForm(`unsent_question_${open.id}`, { text: '' });
		// Half a question is found where it was left
		this.asksAssistant = !!this.question.fields.text && !this.update.fields.text;
		$effect(() => (this.files.length ? holdReload('upload') : undefined));
	}

	readonly threads = $derived.by(() =>
		threadFlowItems(this.#open.entries).filter(({ entry }) => this.selected.includes(entry.type))
	);

	toggleType(type: FlowItemType) {
		this.selected = this.selected.includes(type)
			? this.selected.filter((other) => other !== type)
			: [...this.selected, type];
	}

	/** Prepares a question, whichever box is shown; only the assistant's own is worth leading to. */
	nudge = () => {
		const { fields } = this.question;
		// What somebody has begun to ask is worth more
		if (!fields.text.trim()) fields.text = 'Quick checkpoint: what should we do next?';
		this.questionBox?.focus({ preventScroll: true });
		this.questionBox?.scrollIntoView({
			behavior: prefersReducedMotion.current ? 'auto' : 'smooth',
			block: 'center'
		});
	};

	addFiles = (files: File[]) => (this.files = [...this.files, ...files]);

	async #upload(files: File[], upload: Upload) {
		const attachments = this.#uploaded.get(files) ?? (await upload(files));
		if (attachments.length) this.#uploaded.set(files, attachments);
		return attachments;
	}

	#write(entry: NewEntry): Promise<FlowItem> {
		const { id, entries } = this.#open;
		const { type, content, parent_flow_item_id: parent = null } = entry;
		const create = makeOnce(
			`entry.${id}`,
			(wish: NewEntry) => this.#backend.createEntry(id, wish),
			async (_, newest) =>
				(await this.#backend.fetchWorkflow(id, 0)).flow_items.find(
					(other) =>
						other.id > newest &&
						other.type === type &&
						other.content === content &&
						(other.parent_flow_item_id ?? null) === parent
				),
			() => lastId(entries)
		);
		return create(entry);
	}

	/** The assistant's answer is an entry too, there even when it hasn't come here. */
	#ask(message: string): Promise<FlowItem> {
		const { id, entries } = this.#open;
		const ask = makeOnce(
			`reply.${id}`,
			(wish: string) => this.#backend.requestReply(id, wish),
			async (_, newest) =>
				(await this.#backend.fetchWorkflow(id, 0)).flow_items.find(
					(entry) =>
						entry.id > newest &&
						entry.created_by_user_id == null &&
						entry.type !== 'external_status'
				),
			() => lastId(entries)
		);
		return ask(message);
	}

	async postFlowEntry(upload: Upload) {
		const { files } = this;
		if (this.#open.busy || (!this.update.fields.text.trim() && !files.length)) return;
		let failure = 'Could not upload the attachment, so the update was not sent.';
		const post = async ({ text, kind: type }: { text: string; kind: FlowItemType }) => {
			const attachments = await this.#upload(files, upload);
			if (files.length && !attachments.length) throw new Error(failure);
			failure = 'Failed to add flow item';
			const content = text.trim() || (attachments.length === 1 ? 'Attachment' : 'Attachments');
			const extra_data = attachments.length ? { attachments } : null;
			this.#open.addEntries(await this.#write({ type, content, extra_data }));
			track('flow_add', { type });
		};
		const { kind } = this.update.fields;
		const isSent = await this.update.send((fields) =>
			this.#open.during(
				() => post(fields),
				(problem) => this.#open.fail(withReason(failure, problem))
			)
		);
		if (!isSent) return;
		// Whoever writes decisions goes on with them
		this.update.edit({ text: '', kind });
		// A picture may have been pasted meanwhile
		this.files = this.files.filter((file) => !files.includes(file));
	}

	async askAssistant() {
		if (this.#open.busy || !this.question.fields.text.trim()) return;
		await this.question.send(({ text }) =>
			this.#open.during(async () => {
				this.#open.addEntries(await this.#ask(text));
				track('flow_ai_reply', {});
			}, 'Failed to ask assistant')
		);
	}

	async replyToEntry(entry: FlowItem, form: UnsentForm<Reply>) {
		if (this.#open.busy || !form.fields.text.trim()) return;
		const post = async ({ text, stored }: Reply) => {
			const content = text.trim();
			const reply =
				stored?.content === content
					? stored
					: await this.#write({ type: 'note', content, parent_flow_item_id: entry.id });
			const added = [reply];
			if (entry.type === 'ai_suggestion') {
				const message = `Replying to AI suggestion:\n${entry.content}\n\nUser says: ${content}`;
				try {
					added.push(await this.#ask(message));
				} catch (problem) {
					// The next try mustn't say it twice
					form.fields.stored = reply;
					throw problem;
				}
			}
			this.#open.addEntries(...added);
			track('flow_reply', {});
		};
		await form.send((fields) =>
			this.#open.during(() => post(fields), 'Failed to reply to this suggestion')
		);
	}
}
