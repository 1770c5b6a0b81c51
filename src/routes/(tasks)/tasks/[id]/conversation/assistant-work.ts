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
import type { EntryView } from './conversation.svelte.ts';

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

/** What becomes of the drafts, artifacts and suggestions that the assistant left at the task. */
export class AssistantWork {
	#open: OpenTask;
	#subtasks: Subtasks;
	#backend: typeof backend;

	constructor(open: OpenTask, subtasks: Subtasks, requests = backend) {
		this.#open = open;
		this.#subtasks = subtasks;
		this.#backend = requests;
	}

	/** The page shows what the backend has made of it. */
	async #handle(work: () => Promise<unknown>, failure: string) {
		if (this.#open.busy) return;
		await this.#open.during(async () => {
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

	async saveDraftEdit(entry: FlowItem, view: EntryView) {
		const { draft: body } = view;
		const draftId = entry.extra_data?.draft?.draft_id;
		if (draftId == null || !body.trim()) return;
		await this.#handle(async () => {
			await this.#backend.editDraft(draftId, body);
			await this.#changeDraft(entry, { body, status: 'edited' });
			view.isEditingDraft = false;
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

	#handleArtifact(artifact_id: Id, event: string, work: () => Promise<unknown>, failure: string) {
		return this.#handle(async () => {
			await work();
			track(event, { artifact_id });
		}, failure);
	}

	/** By the names of what the artifact's card reports */
	readonly artifactActions = {
		edit: ({ artifactId, content }: { artifactId: Id; content: string }) =>
			this.#handleArtifact(
				artifactId,
				'artifact_edit',
				() => this.#backend.editArtifact(this.#open.id, artifactId, content),
				'Failed to save artifact changes'
			),
		accept: ({ artifactId }: { artifactId: Id }) =>
			this.#handleArtifact(
				artifactId,
				'artifact_accept',
				() => this.#backend.handleArtifact(this.#open.id, artifactId, 'accept'),
				'Failed to accept artifact'
			),
		reject: ({ artifactId }: { artifactId: Id }) =>
			this.#handleArtifact(
				artifactId,
				'artifact_reject',
				() => this.#backend.handleArtifact(this.#open.id, artifactId, 'reject'),
				'Failed to reject artifact'
			),
		regenerate: ({ artifactId }: { artifactId: Id }) =>
			this.#handleArtifact(
				artifactId,
				'artifact_regenerate',
				() => this.#backend.regenerateArtifact(this.#open.id),
				'Failed to regenerate artifact'
			),
		convertToSubtasks: ({ artifactId }: { artifactId: Id }) =>
			this.#handleArtifact(
				artifactId,
				'artifact_convert_subtasks',
				() => this.#backend.handleArtifact(this.#open.id, artifactId, 'convert-to-subtasks'),
				'Failed to convert plan to subtasks'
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

	dismiss(view: EntryView) {
		view.isDismissed = true;
		track('ai_actions_dismissed', {});
	}
}
