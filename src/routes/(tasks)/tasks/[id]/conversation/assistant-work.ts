import { SvelteSet } from 'svelte/reactivity';
import { completeTask } from '#lib/tasks/requests.ts';
import type { FlowItem, PendingAction, TaskDraft } from '#lib/tasks/workflow.ts';
import { track } from '#lib/tracker.ts';
import type { OpenTask } from '../open-task.svelte.ts';
import {
	acceptDraft,
	editArtifact,
	editDraft,
	handleArtifact,
	regenerateArtifact,
	regenerateDraft,
	updateEntry
} from '../requests.ts';
import type { Subtasks } from '../subtasks/subtasks.ts';

const backend = {
	acceptDraft,
	completeTask,
	editArtifact,
	editDraft,
	handleArtifact,
	regenerateArtifact,
	regenerateDraft,
	updateEntry
};

type Id = number | string;

/** Fails when the stored text is somebody else's */
type MayReplace = (stored: string) => unknown;

/** What becomes of the drafts, artifacts and suggestions that the assistant left at the task. */
export class AssistantWork {
	/** The entries whose suggested actions are out of the way */
	readonly dismissed = new SvelteSet<number>();
	#open: OpenTask;
	#subtasks: Subtasks;
	#backend: typeof backend;

	constructor(open: OpenTask, subtasks: Subtasks, requests = backend) {
		this.#open = open;
		this.#subtasks = subtasks;
		this.#backend = requests;
	}

	/** The page shows what the backend has made of it. */
	async #handle(work: () => Promise<unknown>, failure: string): Promise<boolean> {
		if (this.#open.busy) return false;
		return this.#open.during(async () => {
			await work();
			await this.#open.refreshWorkflow();
		}, failure);
	}

	#changeDraft({ id, content, extra_data }: FlowItem, changes: Partial<TaskDraft>) {
		const draft = { ...extra_data?.draft, ...changes };
		return this.#backend.updateEntry(this.#open.id, id, {
			content,
			extra_data: { ...extra_data, draft }
		});
	}

	/** Answers whether it is saved. */
	async saveDraftEdit(entry: FlowItem, body: string, mayReplace: MayReplace) {
		const draftId = entry.extra_data?.draft?.draft_id;
		if (draftId == null || !body.trim()) return false;
		const isFree = await this.#open.mayReplace(({ flow_items }) => {
			const stored = flow_items?.find(({ id }) => id === entry.id);
			if (stored) mayReplace(stored.extra_data?.draft?.body ?? '');
		});
		if (!isFree) return false;
		return this.#handle(async () => {
			await this.#backend.editDraft(draftId, body);
			await this.#changeDraft(entry, { body, status: 'edited' });
		}, 'Failed to save draft edit');
	}

	async acceptDraft(entry: FlowItem) {
		const draftId = entry.extra_data?.draft?.draft_id;
		if (draftId == null) return;
		await this.#handle(async () => {
			await this.#backend.acceptDraft(draftId);
			if (!this.#open.task.completed)
				this.#open.setTask(await this.#backend.completeTask(this.#open.id));
			await this.#changeDraft(entry, { status: 'accepted' });
		}, 'Failed to accept draft');
	}

	generateDraft = ({ id }: FlowItem) =>
		this.#handle(
			() => this.#backend.regenerateDraft(this.#open.id, id),
			'Failed to regenerate draft'
		);

	#answerArtifact =
		(
			event: string,
			failure: string,
			send: (taskId: number, artifactId: Id, content: string) => Promise<unknown>
		) =>
		({ artifactId, content = '' }: { artifactId: Id; content?: string }) =>
			this.#handle(async () => {
				await send(this.#open.id, artifactId, content);
				track(event, { artifact_id: artifactId });
			}, failure);

	readonly #editArtifact = this.#answerArtifact(
		'artifact_edit',
		'Failed to save artifact changes',
		(task, id, content) => this.#backend.editArtifact(task, id, content)
	);

	/** By the names of what the artifact's card reports */
	readonly artifactActions = {
		edit: async (change: { artifactId: Id; content: string; mayReplace: MayReplace }) => {
			const isFree = await this.#open.mayReplace(({ flow_items }) => {
				const stored = flow_items?.find(
					({ extra_data }) => extra_data?.artifact_id === change.artifactId
				);
				if (stored) change.mayReplace(stored.extra_data?.content ?? '');
			});
			return isFree && this.#editArtifact(change);
		},
		accept: this.#answerArtifact('artifact_accept', 'Failed to accept artifact', (task, id) =>
			this.#backend.handleArtifact(task, id, 'accept')
		),
		reject: this.#answerArtifact('artifact_reject', 'Failed to reject artifact', (task, id) =>
			this.#backend.handleArtifact(task, id, 'reject')
		),
		regenerate: this.#answerArtifact(
			'artifact_regenerate',
			'Failed to regenerate artifact',
			(task) => this.#backend.regenerateArtifact(task)
		),
		convertToSubtasks: this.#answerArtifact(
			'artifact_convert_subtasks',
			'Failed to convert plan to subtasks',
			(task, id) => this.#backend.handleArtifact(task, id, 'convert-to-subtasks')
		)
	};

	async execute({ action_type, parameters }: PendingAction) {
		if (action_type === 'create_subtask') {
			const label = parameters && (parameters.label ?? 'New subtask');
			if (typeof label !== 'string') {
				this.#open.error = `Failed to execute action: ${action_type}`;
				return;
			}
			await this.#subtasks.add(label || 'New subtask');
		} else if (action_type !== 'schedule') {
			console.log('Unhandled action type:', action_type);
			return;
		}
		track('ai_action_executed', { action_type });
	}

	dismiss({ id }: FlowItem) {
		this.dismissed.add(id);
		track('ai_actions_dismissed', {});
	}
}
