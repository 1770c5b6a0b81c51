import { logged } from '#lib/api/failures.ts';
import { textOf, type Document, type DocumentFolder } from '#lib/documents/document.ts';
import * as documentRequests from '#lib/documents/document-requests.ts';
import { download } from '#lib/download.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { fileNameOf } from './document-list.ts';
import { FolderTrail, pathTo } from './folder-trail.svelte.ts';

/** The documents of one person, a folder at a time. */
export class DocumentLibrary {
	/** What an action on the page itself failed with */
	problem = $state('');
	readonly documents: Latest<Document[]>;
	readonly folders: Latest<DocumentFolder[]>;
	readonly #trail = new FolderTrail();
	readonly #requests: typeof documentRequests;

	/** The folders around the level that is shown, and its own */
	readonly path = $derived.by(() => pathTo(this.folder, this.folders.data ?? []));
	/** The folders inside it */
	readonly inside = $derived.by(() =>
		(this.folders.data ?? []).filter(({ parent_id }) => (parent_id ?? null) === this.folder)
	);

	constructor(requests = documentRequests) {
		this.#requests = requests;
		this.documents = new Latest(() =>
			logged('fetching documents', requests.fetchDocuments(this.folder))
		);
		this.folders = new Latest(() => logged('fetching folders', requests.fetchDocumentFolders()));
	}

	/** The folder whose level is shown; null is the top level. */
	get folder() {
		return this.#trail.current;
	}

	load = () => Promise.all([this.documents.load(), this.folders.load()]);

	open = (folder: number | null) => {
		this.#trail.visit(folder);
		this.#showLevel();
	};

	step(by: -1 | 1) {
		if (this.#trail.step(by)) this.#showLevel();
	}

	#showLevel() {
		this.documents.data = undefined;
		void this.documents.load();
	}

	async #change(doing: string, request: Promise<unknown>) {
		try {
			await logged(doing, request);
		} catch (failure) {
			// Only the answer may have got lost
			void this.load();
			throw failure;
		}
	}

	async move(document: number, folder: number | null) {
		await this.#change('moving document', this.#requests.moveDocument(document, folder));
		void this.load();
	}

	async moveInto(folder: number, document: number) {
		this.problem = '';
		try {
			await this.move(document, folder);
		} catch {
			this.problem = 'Could not move that document into the folder.';
		}
	}

	async remove({ id }: Document) {
		const failure = 'Failed to delete document';
		await this.#change('deleting document', this.#requests.removeDocument(id, failure));
		this.documents.data = this.documents.data?.filter((document) => document.id !== id);
		// A list that is on its way may still have it
		if (this.documents.loading) void this.documents.load();
		void this.folders.load();
	}

	async removeFolder({ id }: DocumentFolder) {
		await this.#change('deleting folder', this.#requests.deleteDocumentFolder(id));
		void this.load();
	}

	async export({ id }: Document) {
		this.problem = '';
		try {
			const request = this.#requests.fetchDocument(id, 'Failed to export document');
			const document = await logged('exporting document', request);
			download(textOf(document), fileNameOf(document), 'text/plain;charset=utf-8');
		} catch {
			this.problem = 'Could not export that document.';
		}
	}
}
