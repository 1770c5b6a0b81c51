import { SvelteSet } from 'svelte/reactivity';
import { ConnectionError, messageOf, isMissing } from '#lib/api/refusal.ts';
import * as contractRequests from '#lib/documents/contract-requests.ts';
import type { Contract } from '#lib/documents/contract.ts';
import { download } from '#lib/download.ts';

type Requests = Pick<
	typeof contractRequests,
	'archiveContract' | 'deleteContractPermanently' | 'downloadContractPdf' | 'updateContract'
>;

const AGAIN = 'Please try again.';

/** What somebody does with a contract of the list. Nothing changes there before the backend has agreed. */
export class ContractSteps {
	/** Contracts whose PDF is on its way */
	readonly downloading = new SvelteSet<number>();
	/** Why the last download or unarchiving failed */
	error = $state('');
	/** Awaits a word before it is archived */
	archiving = $state.raw<Contract>();
	/** Awaits a word before it is deleted for good */
	deleting = $state.raw<Contract>();
	readonly #reload: () => void;
	readonly #requests: Requests;

	constructor(reload: () => void, requests: Requests = contractRequests) {
		this.#reload = reload;
		this.#requests = requests;
	}

	download = async ({ id }: Contract): Promise<void> => {
		if (this.downloading.has(id)) return;
		this.downloading.add(id);
		this.error = '';
		try {
			download(await this.#requests.downloadContractPdf(id), `contract_${id}.pdf`);
		} catch (error) {
			this.error = `Could not download that PDF. ${messageOf(error, AGAIN)}`;
		}
		this.downloading.delete(id);
	};

	unarchive = async ({ id }: Contract): Promise<void> => {
		this.error = '';
		try {
			await this.#requests.updateContract(id, { is_archived: false });
			this.#reload();
		} catch (error) {
			this.#lookAfter(error);
			this.error = `Could not unarchive that contract. ${messageOf(error, AGAIN)}`;
		}
	};

	/** Throws what its dialog is to say. */
	archive = async ({ id }: Contract): Promise<void> => {
		try {
			await this.#requests.archiveContract(id);
		} catch (error) {
			this.#lookAfter(error);
			throw new Error(`Could not archive this contract. ${messageOf(error, AGAIN)}`, {
				cause: error
			});
		}
		this.#reload();
	};

	/** Throws what its dialog is to say. */
	deleteForGood = async ({ id }: Contract): Promise<void> => {
		try {
			await this.#requests.deleteContractPermanently(id);
		} catch (error) {
			this.#lookAfter(error);
			// The answer to an earlier press got lost
			if (!isMissing(error))
				throw new Error(`Could not delete this contract. ${messageOf(error, AGAIN)}`, {
					cause: error
				});
		}
		this.#reload();
	};

	/** Only the answer may have got lost, and then the list is out of date. */
	#lookAfter(error: unknown) {
		if (error instanceof ConnectionError) this.#reload();
	}
}
