import { listContracts } from '#lib/documents/contract-requests.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { MeetingLabels } from './meeting-labels.svelte.ts';
import { PAGE_SIZE, pageCount } from './pages.ts';

/** One page of the contracts, those in use or the archived ones. */
export class ContractList {
	archived = $state(false);
	search = $state('');
	type = $state('');
	status = $state('');
	page = $state(1);
	/** How many match, once that is known; it stays while the next page is on its way */
	total = $state<number>();
	readonly meetings: MeetingLabels;
	readonly #answer;

	constructor(list = listContracts, meetings = new MeetingLabels()) {
		this.meetings = meetings;
		this.#answer = new Latest(list);
	}

	get loading() {
		return this.#answer.loading;
	}
	get isFiltered() {
		return !!(this.search || this.type || this.status);
	}
	get pages() {
		return pageCount(this.total ?? 0);
	}
	/** For `Loaded`: undefined until something has come */
	get rows() {
		const { data, error } = this.#answer;
		const contracts = data?.contracts?.filter(
			(contract) => !!contract.is_archived === this.archived
		);
		return { data: contracts, error };
	}

	/** After a change of a contract: what is shown stays until the answer is there. */
	load = async (): Promise<void> => {
		const isLatest = await this.#answer.load({
			page: this.page,
			page_size: PAGE_SIZE,
			contract_type: this.type,
			status: this.status,
			is_archived: this.archived,
			search: this.search
		});
		const { data, error } = this.#answer;
		if (!isLatest || !data) {
			if (error) console.error('Error loading contracts:', error);
			return;
		}
		this.total = data.total;
		// The last contract of the last page has gone
		if (this.page > Math.max(1, this.pages)) return this.goTo(Math.max(1, this.pages));
		void this.meetings.load(data.contracts);
	};

	goTo = (page: number): Promise<void> => {
		this.page = page;
		// Other rows than those that were asked for would mislead
		this.#answer.data = undefined;
		return this.load();
	};

	/** With the filters as they stand now */
	find = () => {
		this.total = undefined;
		return this.goTo(1);
	};

	choose = (archived: boolean) => {
		this.archived = archived;
		return this.find();
	};

	clearFilters = () => {
		this.search = this.type = this.status = '';
		return this.find();
	};
}
