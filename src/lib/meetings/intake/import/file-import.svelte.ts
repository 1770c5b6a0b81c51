import { apiUrl } from '../../../api/addresses.ts';
import { fetchWithAuth } from '../../../api/fetch-with-auth.ts';
import { apiClient } from '../../../api/json.ts';
import { path } from '../../../api/path.ts';
import { ApiError, messageOf } from '../../../api/refusal.ts';
import { authStore } from '../../../auth/auth-state.svelte.ts';
import type { Contact } from '../../../organisation/contact.ts';
import { toastStore } from '../../../ui/messages/toasts.svelte.ts';
import { buildProcessingConfig, type UploadSettings } from '../../processing-settings.ts';
import { chunkedUpload, type FileUpload } from '../chunked-upload.ts';
import { handOver, intakePage, uploadKey } from '../hand-over.ts';
import { chunkedUploadUrl, fitAddress, type MediaUploadResult } from '../media-upload.ts';
import { MeetingUpload } from '../meeting-upload.svelte.ts';
import { buildFileTitle, cleanMeetingTags, parseSharedLabels } from './file-details.ts';

const MAX_BYTES = 10 * 1024 ** 3;
const HEALTH_MS = 5000;

export type FileNames = { title: string; description: string; labels: string };

/** What was chosen for the meetings before there were files. */
export type ImportChoices = {
	place: { meeting_type: string; team_id?: string; project_id?: number };
	tags: Record<string, string[]>;
	template: string;
	settings: UploadSettings;
};

/** What the backend was told of a file with its first byte; later changes are made to its meeting. */
type SentFile = FileUpload & { title: string; description: string };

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

const rename = (id: number | string, change: { name: string; description: string }) =>
	apiClient.put(path`/api/v1/meetings/${id}`, change);

type Surroundings = {
	upload: typeof chunkedUpload;
	askServer: () => Promise<boolean>;
	rename: (...change: Parameters<typeof rename>) => Promise<unknown>;
	open?: (page: string) => Promise<unknown>;
	now: () => number;
};

const jsonOf = (value: object) => (Object.keys(value).length ? JSON.stringify(value) : undefined);

/** Files that become a meeting each. */
export class FileImport {
	files = $state.raw<File[]>([]);
	attendees = $state.raw<Contact[]>([]);
	/** Whether the files are about to get their titles */
	isNaming = $state(false);
	isServerAvailable = $state(true);
	/** Of the whole batch, in percent */
	progress = $state(0);
	progressText = $state('');

	readonly run: MeetingUpload;

	/** Files of this list that are meetings by now; the titles of the others still count them. */
	#arrived = $state(0);
	#sent = new WeakMap<File, SentFile>();
	#readChoices: () => ImportChoices;
	/** As they were when the first file went out; the page that holds them may have gone since */
	#choices?: ImportChoices;
	#around: Surroundings;

	constructor(readChoices: () => ImportChoices, around: Partial<Surroundings> = {}) {
		this.#readChoices = readChoices;
		this.#around = { upload: chunkedUpload, askServer, rename, now: Date.now, ...around };
		this.run = new MeetingUpload(around.open);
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

	/** Answers whether all files are meetings now. */
	async upload(names: FileNames): Promise<boolean> {
		if (this.run.uploading) return false;
		this.progress = 0;
		this.progressText = '';
		this.#choices ??= this.#readChoices();
		importInHand.current = this;
		await this.run.run('import', (signal) => this.#uploadAll(names, signal));
		if (this.run.error) return false;
		importInHand.drop(this);
		return true;
	}

	/** The page goes, perhaps in the middle of an upload. */
	leave() {
		const [first] = this.files;
		const name =
			this.files.length > 1 ? `Your import of ${this.files.length} files` : `“${first?.name}”`;
		this.run.leave({ name, back: { href: intakePage('import'), label: 'Show' } });
		if (!this.run.uploading) importInHand.drop(this);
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
			const text = `Uploading file ${i + 1}/${files.length}: ${file.name}`;
			this.progressText = text;
			const title = buildFileTitle(names.title, file.name, fileCount);
			const sent = this.#sent.get(file) ?? this.#begin(file, i, { ...names, title });
			try {
				const answer = await this.#around.upload(sent, {
					signal,
					onProgress: ({ uploadedBytes, currentChunk, totalChunks }) => {
						this.progress = Math.round(((before + uploadedBytes) / totalBytes) * 100);
						this.progressText = `${text} (${currentChunk}/${totalChunks} chunks)`;
					}
				});
				// A file without a word about it has arrived all the same
				const result = answer ?? {};
				await this.#correct(result, sent, { name: title, description: names.description });
				const own = handOver(result);
				if (files.length === 1) page = own;
			} catch (error) {
				// Refused for good: the same once more would be as well
				if (error instanceof ApiError) this.#sent.delete(file);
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

	#begin(file: File, i: number, { title, description, labels }: FileNames): SentFile {
		const { place, tags, template, settings } = this.#choices!;
		const { meeting_type, team_id, project_id } = place;
		const attendees = this.attendees.map(({ id }) => id);
		// The time tells files of the same name apart
		const uploadUrl = chunkedUploadUrl(`${this.#around.now() + i}_${file.name}`, {
			title,
			description,
			language: 'auto',
			template_id: template || 'standard',
			meeting_type,
			team_id,
			project_id,
			attendee_contact_ids: jsonOf(attendees),
			labels: jsonOf(parseSharedLabels(labels)),
			meeting_tags: jsonOf(cleanMeetingTags(tags)),
			tags: jsonOf(tags),
			processing_config: JSON.stringify(buildProcessingConfig(settings))
		});
		const sent = {
			file,
			uploadUrl,
			arrived: 0,
			title: fitAddress(title),
			description: fitAddress(description)
		};
		this.#sent.set(file, sent);
		return sent;
	}

	/** Names that were too long for the address, or changed between two tries. */
	async #correct(
		result: MediaUploadResult,
		sent: SentFile,
		wanted: { name: string; description: string }
	) {
		const id = uploadKey(result);
		if (!id || (sent.title === wanted.name && sent.description === wanted.description)) return;
		try {
			await this.#around.rename(id, wanted);
		} catch (error) {
			console.error('A meeting keeps its first names:', error);
			toastStore.add(
				`“${sent.title}” has arrived, but its title and description could not be saved as you wrote them.`,
				'error',
				0
			);
		}
	}
}

/** The import that is on its way, or has failed after its page was left; its user's alone. */
class ImportInHand {
	current = $state.raw<FileImport>();

	constructor() {
		authStore.onUserChange(() => (this.current = undefined));
	}

	drop(list: FileImport) {
		if (this.current === list) this.current = undefined;
	}
}

export const importInHand = new ImportInHand();
