import * as contractRequests from '#lib/documents/contract-requests.ts';
import type { Contract } from '#lib/documents/contract.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { draftedContract } from './drafted-contract.ts';
import { pickTemplateDepth, type Depth } from './template-depth.ts';

const numberIn = (address: URLSearchParams, key: string) => Number(address.get(key)) || undefined;

/** A contract that is drafted from a description. To be made together with its page. */
export class ContractPrompt {
	readonly form = new UnsentForm('unsent_contract', { title: '', prompt: '', type: 'generic' });
	depth = $state<Depth>('auto');
	#meetingId?: number;
	/** The contract that the next ones are copied from; a draft waits for it */
	#source?: Promise<Contract | undefined>;
	readonly #onmade: (id: number) => void;

	constructor(onmade: (id: number) => void) {
		this.#onmade = onmade;
	}

	/** What the address names serves every draft until it names something else. */
	followAddress(address: URLSearchParams) {
		this.#meetingId = numberIn(address, 'from_meeting');
		this.#source = undefined;
		if (address.get('prompt') !== '1') return;
		this.form.open = true;
		const id = numberIn(address, 'copy_from_contract');
		if (id) void this.#copyFrom(id);
	}

	async #copyFrom(id: number) {
		const source = contractRequests.getContract(id).catch((error) => {
			console.error('Failed to load contract for prefill', error);
			return undefined;
		});
		this.#source = source;
		const contract = await source;
		if (contract && this.#source === source) this.#prefill(contract);
	}

	#prefill({ contract_type, title }: Contract) {
		const { fields, before, saving } = this.form;
		// A draft under way has its words already
		if (saving.busy) return;
		const isUntouched = JSON.stringify(fields) === JSON.stringify(before);
		const typed = isUntouched ? { title: '', prompt: '' } : fields;
		const follow = (text: string, otherwise: string) => (text.trim() || !title ? text : otherwise);
		const values = {
			type: (fields.type === before.type && contract_type) || fields.type,
			title: follow(typed.title, `Follow-up: ${title}`),
			prompt: follow(
				typed.prompt,
				`Use the same parties and billing terms as "${title}". Draft a new agreement for:`
			)
		};
		if (!isUntouched) return void Object.assign(fields, values);
		// As the form's own first words they aren't kept like typed ones
		const { open } = this.form;
		this.form.edit(values);
		this.form.open = open;
	}

	generate = async (): Promise<void> => {
		const made = await this.form.send(
			async (fields) => {
				const prompt = fields.prompt.trim();
				if (!prompt) throw new Error('Please add a short prompt to generate the draft.');
				const depth = pickTemplateDepth(this.depth, fields.type, fields.prompt);
				const meetingId = this.#meetingId;
				const [source, draft] = await Promise.all([
					this.#source,
					contractRequests.createContractDraft({
						transcript: prompt,
						title: fields.title.trim() || undefined,
						template: depth
					})
				]);
				return contractRequests.createContract(
					draftedContract({ fields, depth, draft, meetingId, source })
				);
			},
			{ failure: 'Failed to create contract from prompt.' }
		);
		if (made) this.#onmade(made.id);
	};
}
