import { logged } from '#lib/api/failures.ts';
import { holdReload } from '#lib/busy.ts';
import { because } from '#lib/documents/because.ts';
import type { Document, DocumentKind } from '#lib/documents/document.ts';
import * as documentRequests from '#lib/documents/document-requests.ts';
import { createSaveState } from '#lib/ui/messages/save-state.svelte.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { DocumentLibrary } from './document-library.svelte.ts';

type Requests = Pick<typeof documentRequests, 'createDocument' | 'uploadDocument'>;
type Way = 'writing' | 'upload';

/** The two ways to a new document, one at a time, each with its dialog. */
export class NewDocuments {
	/** The project that new documents are filed in */
	project = $state<number | null>(null);
	file = $state.raw<File>();
	/** Where the chosen file goes */
	fileFolder = $state<number | null>(null);
	fileProject = $state<number | null>(null);
	readonly work = { writing: createSaveState(), upload: createSaveState() };
	#dialog = $state<Way>();
	readonly #library: DocumentLibrary;
	readonly #open: (id: number) => void;
	readonly #requests: Requests;

	/** `open` leads to the page of a new document. */
	constructor(
		library: DocumentLibrary,
		open: (id: number) => void,
		requests: Requests = documentRequests
	) {
		this.#library = library;
		this.#open = open;
		this.#requests = requests;
	}

	get dialog() {
		return this.#dialog;
	}

	get busy() {
		return this.work.writing.busy || this.work.upload.busy;
	}

	ask(way: Way) {
		if (!this.work[way].busy) this.work[way].reset();
		this.#dialog = way;
	}

	/** Also for when the page goes: what is under way goes on, and leads nobody anywhere. */
	close = () => {
		this.#dialog = undefined;
	};

	choose(file: File) {
		this.file = file;
		this.fileFolder = this.#library.folder;
		this.fileProject = this.project;
		this.work.upload.reset();
	}

	write = (kind: DocumentKind) =>
		this.#make('writing', 'Could not create the document.', () =>
			logged(
				'creating document',
				this.#requests.createDocument({
					document_type: kind,
					folder_id: this.#library.folder,
					project_id: this.project
				})
			)
		);

	upload = async () => {
		const { file } = this;
		if (!file) return;
		await this.#make('upload', 'Could not upload that file.', async () => {
			const release = holdReload('upload');
			const request = this.#requests.uploadDocument(file, this.fileFolder, this.fileProject);
			const document = await logged('uploading document', request).finally(release);
			this.file = undefined;
			this.fileFolder = null;
			return document;
		});
	};

	async #make(way: Way, failure: string, request: () => Promise<Partial<Document>>) {
		if (this.busy) return;
		const work = this.work[way];
		work.start();
		try {
			const { id } = await request();
			work.reset();
			const isWaitedFor = this.#dialog === way;
			if (isWaitedFor) this.close();
			if (isWaitedFor && id) this.#open(id);
			else void this.#library.load();
		} catch (error) {
			const text = because(failure, error);
			work.fail(text);
			// Only the answer may have got lost
			void this.#library.load();
			if (this.#dialog !== way) toastStore.add(text, 'error');
		}
	}
}
