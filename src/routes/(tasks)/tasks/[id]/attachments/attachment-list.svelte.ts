import { messageOf } from '#lib/api/refusal.ts';
import { holdReload } from '#lib/busy.ts';
import { lastId, makeOnce } from '#lib/make-once.ts';
import { Visit } from '#lib/visit.ts';
import type { TaskAttachment } from '#lib/tasks/workflow.ts';
import {
	downloadAttachment,
	fetchAttachments,
	nameOf,
	removeAttachment,
	uploadAttachment
} from './attachment.ts';
import { Previews } from './previews.ts';

const backend = { fetchAttachments, uploadAttachment, removeAttachment, downloadAttachment };

/** The files of one task. */
export class AttachmentList {
	items = $state.raw<TaskAttachment[]>([]);
	loading = $state(false);
	/** Its files couldn't be read, which says nothing about how many there are */
	failed = $state(false);
	/** How many are on their way */
	uploads = $state(0);
	error = $state('');
	/** Shown over the whole screen */
	enlarged = $state.raw<TaskAttachment>();
	readonly previews = new Previews();
	readonly visit = new Visit();
	#taskId?: number;
	/** Uploaded to this task, perhaps before its list has come */
	#uploaded: TaskAttachment[] = [];
	#backend: typeof backend;

	constructor(requests = backend) {
		this.#backend = requests;
	}

	async load(taskId: number) {
		if (taskId === this.#taskId && !this.failed) return;
		if (taskId !== this.#taskId) this.#uploaded = [];
		this.#taskId = taskId;
		this.failed = false;
		this.loading = true;
		this.error = '';
		const isCurrent = () => this.#taskId === taskId;
		try {
			const found = await this.#backend.fetchAttachments(taskId);
			if (!isCurrent()) return;
			const ids = new Set(found.map(({ id }) => id));
			const items = [...found, ...this.#uploaded.filter(({ id }) => !ids.has(id))];
			this.previews.clear();
			this.items = items;
			// Each has its place, where it shows as soon as it comes
			for (const item of items) void this.previews.load(item);
		} catch (failure) {
			if (!isCurrent()) return;
			this.error = messageOf(failure, 'Could not load the attachments on this task.');
			this.failed = true;
		} finally {
			if (isCurrent()) this.loading = false;
		}
	}

	/** One after the other; answers those that arrived. */
	upload = async (files: File[]): Promise<TaskAttachment[]> => {
		const taskId = this.#taskId;
		if (!files.length || taskId === undefined) return [];
		this.error = '';
		const created: TaskAttachment[] = [];
		const release = holdReload('upload');
		for (const file of files) {
			this.uploads++;
			try {
				const attachment = await this.#send(taskId, file);
				created.push(attachment);
				this.#uploaded.push(attachment);
				this.items = [...this.items.filter(({ id }) => id !== attachment.id), attachment];
				void this.previews.load(attachment);
			} catch (failure) {
				this.error = messageOf(failure, 'Upload failed.');
			} finally {
				this.uploads--;
			}
		}
		release();
		return created;
	};

	#send(taskId: number, file: File) {
		const upload = makeOnce(
			`attachment.${taskId}`,
			() => this.#backend.uploadAttachment(taskId, file),
			async (_, newest) =>
				(await this.#backend.fetchAttachments(taskId)).find(
					({ id, original_filename, size_bytes }) =>
						id > newest && original_filename === file.name && size_bytes === file.size
				),
			() => lastId(this.items)
		);
		return upload([file.name, file.size, file.lastModified]);
	}

	async download(attachment: TaskAttachment) {
		this.error = '';
		try {
			await this.#backend.downloadAttachment(attachment);
		} catch (failure) {
			this.error = messageOf(failure, 'Could not download this file.');
		}
	}

	async remove(attachment: TaskAttachment) {
		const { id } = attachment;
		if (this.#taskId === undefined || !confirm('Remove this attachment from the task?')) return;
		this.error = '';
		try {
			await this.#backend.removeAttachment(this.#taskId, id);
			this.items = this.items.filter((item) => item.id !== id);
			this.previews.drop(id);
			if (this.enlarged?.id === id) this.enlarged = undefined;
		} catch (failure) {
			const message = messageOf(failure, 'Could not remove the attachment.');
			this.visit.report(nameOf(attachment), message, (text) => (this.error = text));
		}
	}
}
