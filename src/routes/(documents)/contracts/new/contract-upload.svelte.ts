import { holdReload } from '#lib/busy.ts';
import { uploadContract } from '#lib/documents/contract-requests.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';

const extensions = [
	'.pdf',
	'.docx',
	'.doc',
	'.pptx',
	'.ppt',
	'.html',
	'.htm',
	'.md',
	'.markdown',
	'.txt',
	'.csv',
	'.json'
];
export const acceptedFiles = extensions.join(',');

const isReadable = ({ name }: File) =>
	extensions.some((extension) => name.toLowerCase().endsWith(extension));

/** A contract that is made from a file. To be made together with its page. */
export class ContractUpload {
	readonly form = new UnsentForm('unsent_contract_upload', { title: '', type: 'generic' });
	file = $state.raw<File>();
	readonly #onmade: (id: number) => void;
	readonly #onfailed: () => void;

	/** `onfailed` looks for the contract: perhaps only the answer got lost. */
	constructor(onmade: (id: number) => void, onfailed: () => void) {
		this.#onmade = onmade;
		this.#onfailed = onfailed;
		$effect(() => (this.file ? holdReload('chosen files') : undefined));
	}

	choose = (files: FileList | null | undefined) => {
		const file = files?.[0];
		if (!file || this.form.saving.busy) return;
		const fits = isReadable(file);
		this.file = fits ? file : undefined;
		if (fits) this.form.saving.reset();
		else this.form.saving.fail(`${file.name} is not a document type we can read.`);
	};

	close = () => {
		this.form.open = false;
		// What is on its way goes on
		if (this.form.saving.busy) return;
		this.file = undefined;
		this.form.saving.reset();
	};

	send = async (): Promise<void> => {
		const { file } = this;
		const made = await this.form.send(
			({ title, type }) => {
				if (!file) throw new Error('Please select a file.');
				return uploadContract(file, title, type);
			},
			{ failure: 'Failed to upload contract.' }
		);
		if (!made) return this.#onfailed();
		this.file = undefined;
		this.#onmade(made.id);
	};
}
