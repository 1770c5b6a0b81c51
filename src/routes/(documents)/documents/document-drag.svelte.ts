/** A row on its way to a folder. */
export class DocumentDrag {
	/** The folder that it is held over */
	target = $state<number>();
	/**
	 * Cleared by `end`, so it holds a document only while a row of this page is dragged.
	 */
	#document?: number;
	readonly #drop: (folder: number, document: number) => void;

	constructor(drop: (folder: number, document: number) => void) {
		this.#drop = drop;
	}

	start({ dataTransfer }: DragEvent, document: number) {
		this.#document = document;
		dataTransfer?.setData('text/plain', String(document));
		if (dataTransfer) dataTransfer.effectAllowed = 'move';
	}

	over(event: DragEvent, folder: number) {
		const { dataTransfer } = event;
		// A drag that neither began here nor carries plain text is left alone; without
		// `preventDefault` the browser allows no drop.
		if (!this.#document && !dataTransfer?.types.includes('text/plain')) return;
		event.preventDefault();
		this.target = folder;
		if (dataTransfer) dataTransfer.dropEffect = 'move';
	}

	leave(folder: number) {
		// The next folder may already have become the target by the time this one is left.
		if (this.target === folder) this.target = undefined;
	}

	drop(event: DragEvent, folder: number) {
		event.preventDefault();
		// Read before `end` clears the kept number, which steps in where the event carries no
		// text. Text that is no number gives NaN, and nothing is moved.
		const document = Number(event.dataTransfer?.getData('text/plain') || this.#document);
		this.end();
		if (document) this.#drop(folder, document);
	}

	end = () => {
		this.#document = undefined;
		this.target = undefined;
	};
}
