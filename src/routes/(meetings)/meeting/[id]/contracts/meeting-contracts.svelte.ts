import { goto } from '$app/navigation';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import { listContracts } from '#lib/documents/contract-requests.ts';
import type { Contract } from '#lib/documents/contract.ts';
import { getLatestContract } from '#lib/documents/meeting-contracts.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';

/** The contracts that were drafted from a meeting, and the ways into their editor. */
export class MeetingContracts {
	#meeting: OpenMeeting;
	#latest = new Latest<Contract | null, [number]>(getLatestContract);
	#all = new Latest(async (meeting_id: number) => {
		const filters = { meeting_id, page: 1, page_size: 100, is_archived: false };
		const contracts = listIn<Contract>(await listContracts(filters), 'contracts');
		return contracts.filter((contract) => contract.meeting_id === meeting_id);
	});

	constructor(meeting: OpenMeeting) {
		this.#meeting = meeting;
	}

	/** Null when there is none; undefined while nobody knows */
	get latest() {
		return this.#latest.data;
	}
	/** Whether it makes sense to offer a new one */
	get isChecked() {
		return this.latest !== undefined || !!this.#latest.error;
	}
	get list() {
		return this.#all.data ?? [];
	}
	/** Empty while nobody knows */
	get count() {
		return this.#all.data ? `(${this.list.length})` : '';
	}
	get loading() {
		return this.#all.loading;
	}
	get hasFailed() {
		return !!this.#all.error;
	}

	/** Never fails: what was known stays. */
	check = async (): Promise<void> => {
		const { id } = this.#meeting.record;
		if (!id) return;
		if (await this.#latest.load(id)) await this.load();
		else if (this.#latest.error) console.error('Error checking contracts:', this.#latest.error);
	};

	load = async (): Promise<void> => {
		if (!(await this.#all.load(this.#meeting.record.id)) && this.hasFailed)
			console.error('Error loading contracts:', this.#all.error);
	};

	startNew = () => {
		const from_meeting = this.#meeting.record.id;
		if (from_meeting) void goto(`/contracts/new/editor${query({ from_meeting })}`);
		else toastStore.add('This meeting is still loading. Try again in a moment.', 'error');
	};

	open = () => {
		const contract = this.latest ?? this.list[0];
		if (contract) void goto(path`/contracts/${contract.id}/editor`);
		else this.startNew();
	};

	/** Drafts one more, prefilled from the one that is there. */
	createAnother = () => {
		const contract = this.latest ?? this.list[0];
		const from_meeting = this.#meeting.record.id;
		if (!contract || !from_meeting) return this.startNew();
		const members = { prompt: 1, from_meeting, copy_from_contract: contract.id };
		void goto(`/contracts${query(members)}`);
	};
}
