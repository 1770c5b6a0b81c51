import { goto } from '$app/navigation';
import { SvelteSet } from 'svelte/reactivity';
import { path } from '#lib/api/path.ts';
import { ConnectionError } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { ActionPoint } from '#lib/meetings/action-point.ts';
import { artifactProvenance } from '#lib/meetings/provenance.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { AskConfirm } from '../confirm-request.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';
import { ActionPointDialog, NO_ID } from './action-point-dialog.svelte.ts';
import { NewMeetingTask } from './new-meeting-task.svelte.ts';
import * as actionPointRequests from '#lib/meetings/action-point-requests.ts';

/** The action points of a meeting, and what can be done with each. */
export class ActionPointList {
	readonly loading: Latest<actionPointRequests.ActionPoints>;
	readonly dialog: ActionPointDialog;
	readonly newTask: NewMeetingTask;
	readonly provenance = $derived.by(
		() => this.loading.data?.provenance ?? artifactProvenance(this.#meeting.record, 'action_points')
	);

	#meeting: OpenMeeting;
	#askConfirm: AskConfirm;
	#requests: typeof actionPointRequests;
	#makingTasks = new SvelteSet<ActionPoint['id']>();

	constructor(meeting: OpenMeeting, askConfirm: AskConfirm, requests = actionPointRequests) {
		this.#meeting = meeting;
		this.#askConfirm = askConfirm;
		this.#requests = requests;
		this.loading = new Latest(() => requests.fetchActionPoints(meeting.id));
		this.dialog = new ActionPointDialog(meeting.id, () => void this.load(), requests);
		this.newTask = new NewMeetingTask(meeting, () => void this.load());
	}

	get points() {
		return this.loading.data?.points ?? [];
	}

	isMakingTask = ({ id }: ActionPoint) => this.#makingTasks.has(id);

	/** Never fails: what was there stays. */
	load = async (): Promise<void> => {
		await this.loading.load();
		if (this.loading.error) console.error('Error fetching action points:', this.loading.error);
	};

	confirmDelete = (point: ActionPoint) => {
		if (point.id == null) {
			toastStore.add(NO_ID, 'error');
			return;
		}
		const name = point.title || point.description || point.id;
		this.#askConfirm({
			title: 'Delete this action point?',
			body: `“${name}” is removed from this meeting. Any task it already created is left alone.`,
			confirmLabel: 'Delete action point',
			danger: true,
			run: () => this.#delete(point.id!)
		});
	};

	openOrCreateTask = async (point: ActionPoint): Promise<void> => {
		if (point.id == null || this.#makingTasks.has(point.id)) return;
		if (point.task_id != null) return goto(path`/tasks/${point.task_id}`);
		this.#makingTasks.add(point.id);
		try {
			const { status } = await this.#requests.createTaskFrom(this.#meeting.id, point.id);
			const text = status === 'exists' ? 'That action point already had a task.' : 'Task created.';
			toastStore.add(text, 'success');
			void this.load();
		} catch (error) {
			console.error('Error creating task from action point:', error);
			this.#report(error, 'Could not create a task from this action point.');
		} finally {
			this.#makingTasks.delete(point.id);
		}
	};

	/** Without an answer it may have worked, which the list tells. */
	#report(error: unknown, text: string) {
		toastStore.add(error instanceof ConnectionError ? error.message : text, 'error');
		void this.load();
	}

	async #delete(id: NonNullable<ActionPoint['id']>) {
		try {
			await this.#requests.deleteActionPoint(this.#meeting.id, id);
		} catch (error) {
			console.error('Error deleting action point:', error);
			return this.#report(error, 'Could not delete the action point.');
		}
		toastStore.add('Action point deleted. Any task it created is untouched.', 'success');
		void this.load();
	}
}
