import { apiUrl } from '#lib/api/addresses.ts';
import { fetchWithAuth } from '#lib/api/fetch-with-auth.ts';
import { messageOf } from '#lib/api/refusal.ts';
import { handOver } from '#lib/meetings/intake/hand-over.ts';
import { chunkedUploadUrl } from '#lib/meetings/intake/media-upload.ts';
import { buildProcessingConfig } from '#lib/meetings/processing-settings.ts';
import type { Contact } from '#lib/organisation/contact.ts';
import { MeetingUpload } from '../meeting-upload.svelte.ts';
import type { NewMeeting } from '../new-meeting.svelte.ts';
import { chunkedUpload } from './chunked-upload.ts';
import { buildFileTitle, cleanMeetingTags, parseSharedLabels } from './file-details.ts';

const MAX_BYTES = 10 * 1024 ** 3;
const HEALTH_MS = 5000;

export type FileNames = { title: string; description: string };

/** Whatever answers is there, even when it knows no such page. */
const askServer = async () => {
	try {
		const { status } = await fetchWithAuth(apiUrl('/api/v1/health'), { silenceMs: HEALTH_MS });
		return status < 500;
	} catch (error) {
		console.warn('Server availability check failed:', error);
		return false;
	}
};

type Surroundings = {
	upload: typeof chunkedUpload;
	askServer: () => Promise<boolean>;
	open?: (page: string) => Promise<unknown>;
	now: () => number;
};

type Choices = Pick<NewMeeting, 'place' | 'tags' | 'processing'>;

const jsonOf = (value: object) => (Object.keys(value).length ? JSON.stringify(value) : undefined);

/** Files that become a meeting each. */
export class FileImport {
	files = $state.raw<File[]>([]);
	attendees = $state.raw<Contact[]>([]);
	labels = $state('');
	/** Whether the files are about to get their titles */
	isNaming = $state(false);
	isServerAvailable = $state(true);
	/** Of the whole batch, in percent */
	progress = $state(0);
	progressText = $state('');

	readonly run: MeetingUpload;

	/** Files of this list that are meetings by now; the titles of the others still count them. */
	#arrived = $state(0);
	/** A file keeps its name, so that one whose answer got lost makes no second meeting */
	#sentNames = new WeakMap<File, string>();
	#choices: Choices;
	#around: Surroundings;

	constructor(choices: Choices, around: Partial<Surroundings> = {}) {
		this.#choices = choices;
		this.#around = { upload: chunkedUpload, askServer, now: Date.now, ...around };
		this.run = new MeetingUpload(around.open);
		this.labels = choices.tags.values.labels?.join(' | ') ?? '';
	}

	/** With those that have arrived already */
	get fileCount() {
		return this.files.length + this.#arrived;
	}

	async checkServerAvailability(): Promise<boolean> {
		return (this.isServerAvailable = await this.#around.askServer());
	}

	add(files: Iterable<File>) {
		if (!this.files.length) this.#arrived = 0;
		const good: File[] = [];
		for (const file of files) {
			if (!file.size) this.run.error = `“${file.name}” is empty and was left out.`;
			else if (file.size > MAX_BYTES)
				this.run.error = `“${file.name}” is larger than 10GB and was left out.`;
			else good.push(file);
		}
		this.files = [...this.files, ...good];
	}

	remove(file: File) {
		this.files = this.files.filter((other) => other !== file);
	}

	upload(names: FileNames): Promise<void> {
		this.progress = 0;
		this.progressText = '';
		return this.run.run('import', (signal) => this.#uploadAll(names, signal));
	}

	async #uploadAll(names: FileNames, signal: AbortSignal): Promise<string> {
		if (!(await this.checkServerAvailability()))
			throw new Error('Server is not available. Please check your connection or contact support.');
		const { files, fileCount } = this;
		const totalBytes = files.reduce((sum, { size }) => sum + size, 0);
		const failures: { file: File; text: string }[] = [];
		let page = '/meetings/timeline';
		let before = 0;
		for (const [i, file] of files.entries()) {
			this.progressText = `Uploading file ${i + 1}/${files.length}: ${file.name}`;
			try {
				const result = await this.#around.upload({
					file,
					uploadUrl: this.#uploadUrl(file, i, { ...names, fileCount }),
					signal,
					onProgress: ({ uploadedBytes, currentChunk, totalChunks }) => {
						this.progress = Math.round(((before + uploadedBytes) / totalBytes) * 100);
						this.progressText = `Uploading file ${i + 1}/${files.length}: ${file.name} (${currentChunk}/${totalChunks} chunks)`;
					}
				});
				const own = handOver(result);
				if (files.length === 1) page = own;
			} catch (error) {
				failures.push({ file, text: `${file.name}: ${messageOf(error, 'Upload failed')}` });
			}
			before += file.size;
		}
		if (!failures.length) return page;
		const arrived = files.length - failures.length;
		this.#arrived += arrived;
		this.files = failures.map(({ file }) => file);
		const lines = failures.map(({ text }) => text);
		if (arrived) lines.unshift(`${arrived} file(s) uploaded. ${failures.length} failed:`);
		throw new Error(lines.join('\n'));
	}

	#uploadUrl(file: File, i: number, names: FileNames & { fileCount: number }) {
		const { place, tags, processing } = this.#choices;
		const { meeting_type, team_id, project_id } = place;
		const labels = parseSharedLabels(this.labels);
		const attendees = this.attendees.map(({ id }) => id);
		// The time tells files of the same name apart
		const sentName = this.#sentNames.get(file) ?? `${this.#around.now() + i}_${file.name}`;
		this.#sentNames.set(file, sentName);
		return chunkedUploadUrl(sentName, {
			title: buildFileTitle(names.title, file.name, names.fileCount),
			description: names.description,
			language: 'auto',
			template_id: processing.selected || 'standard',
			meeting_type,
			team_id,
			project_id,
			attendee_contact_ids: jsonOf(attendees),
			labels: jsonOf(labels),
			meeting_tags: jsonOf(cleanMeetingTags(tags.values)),
			tags: jsonOf(tags.values),
			processing_config: JSON.stringify(buildProcessingConfig(processing.settings))
		});
	}
}
