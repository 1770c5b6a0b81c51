import * as aiLogRequests from '#lib/admin/ai-logs.ts';
import type { AiCallLog, AiLogFilters, AiLogReplayRequest } from '#lib/admin/ai-logs.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { messageOf } from '#lib/message-of.ts';
import type { UnsentForm } from '#lib/unsent-form.svelte.ts';

type Requests = Pick<typeof aiLogRequests, 'listAiCalls' | 'fetchAiCall' | 'replayAiCall'>;

export type ReplayFields = Omit<AiLogReplayRequest, 'processing_location'> & {
	/** Of the call that they are for */
	id: number;
	processing_location: 'local' | 'cloud' | '';
};

export const unchanged = (id = 0, systemPrompt = ''): ReplayFields => ({
	id,
	model: '',
	processing_location: '',
	temperature: 0.7,
	system_prompt: systemPrompt
});

type Form = Pick<UnsentForm<ReplayFields>, 'fields' | 'edit'>;

/** The list of calls, the open one, and its replay. Each shows the answer to the latest request. */
export class AiLogs {
	filters = $state<AiLogFilters>({
		days: 90,
		requestType: '',
		model: '',
		provider: '',
		outcome: 'all'
	});
	/** The call that was asked for last, open or not */
	wantedId = $state<number>();
	readonly list;
	/** Null while none is open */
	readonly entry;
	/** What the replay of the open call said */
	readonly replayed;

	readonly #form: Form;

	constructor(form: Form, requests: Requests = aiLogRequests) {
		this.#form = form;
		this.list = new Latest(requests.listAiCalls);
		this.entry = new Latest<AiCallLog | null, [number]>(requests.fetchAiCall, null);
		this.replayed = new Latest(async (id: number, changes: AiLogReplayRequest) => {
			const { success, response, error } = await requests.replayAiCall(id, changes);
			if (!success) throw new Error(error || 'Replay failed');
			return response ?? '';
		}, '');
	}

	get fields() {
		return this.#form.fields;
	}

	/** Goes on with the call for whose replay something was typed. */
	start() {
		void this.load();
		if (this.fields.id) void this.open(this.fields.id);
	}

	load = () => {
		this.entry.cancel(null);
		this.replayed.cancel('');
		return this.list.load($state.snapshot(this.filters));
	};

	async open(id: number) {
		this.wantedId = id;
		if (!(await this.entry.load(id))) return;
		this.replayed.cancel('');
		this.#form.edit(unchanged(id, this.entry.data!.system_prompt ?? ''));
	}

	reopen = async () => {
		if (this.wantedId !== undefined) await this.open(this.wantedId);
	};

	replay = async () => {
		const { data } = this.entry;
		if (!data || this.replayed.loading) return;
		const { model, processing_location, temperature, system_prompt } = this.fields;
		this.replayed.cancel('');
		await this.replayed.load(data.id, {
			model: model || null,
			processing_location: processing_location || null,
			temperature,
			system_prompt: system_prompt || null
		});
	};

	get replayError() {
		const { error } = this.replayed;
		return error ? messageOf(error, 'Replay failed') : '';
	}
}
