import { apiClient, thinking } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { messageOf } from '#lib/api/refusal.ts';
import {
	analysisCardsIn,
	type AnalysisCard,
	type AnalysisModel
} from '#lib/meetings/analysis-card.ts';
import { firstText, toRecord } from '#lib/meetings/loose-record.ts';
import { artifactProvenance, informative, type AiProvenance } from '#lib/meetings/provenance.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';

/** The AI's analysis of a meeting, and who wrote it. */
export class Analysis {
	/** None until the backend has answered */
	#cards = $state.raw<AnalysisCard[]>();
	hasFailed = $state(false);
	modelUsed = $state<string | null>(null);
	providerUsed = $state<string | null>(null);
	regenerating = $state(false);
	/** Why there is no new one */
	error = $state('');
	#own = $state.raw<AiProvenance | null>(null);
	readonly provenance = $derived.by(
		() => this.#own ?? artifactProvenance(this.#meeting.record, 'notes')
	);

	#meeting: OpenMeeting;
	#client: Pick<typeof apiClient, 'get' | 'post'>;
	#turn = 0;

	constructor(meeting: OpenMeeting, client: Pick<typeof apiClient, 'get' | 'post'> = apiClient) {
		this.#meeting = meeting;
		this.#client = client;
	}

	get meetingId() {
		return this.#meeting.id;
	}
	get cards() {
		return this.#cards ?? [];
	}
	get isLoaded() {
		return !!this.#cards;
	}

	/** Never fails: what was there stays. */
	load = async (): Promise<void> => {
		const turn = ++this.#turn;
		this.hasFailed = false;
		try {
			const answer = await this.#client.get(path`/api/v1/meetings/${this.#meeting.id}/notes`);
			if (turn === this.#turn) this.#take(answer);
		} catch (error) {
			console.error('Error fetching notes:', error);
			if (turn === this.#turn) this.hasFailed = true;
		}
	};

	regenerate = async (model?: AnalysisModel): Promise<void> => {
		if (this.regenerating) return;
		this.regenerating = true;
		this.error = '';
		try {
			const answer = await this.#client.post(
				path`/api/v1/meetings/${this.#meeting.id}/notes/regenerate`,
				model ? { model } : {},
				thinking
			);
			// A load under way would bring back the old cards
			this.#turn++;
			if (answer && !Array.isArray(answer)) this.#take(answer);
		} catch (error) {
			console.error('Error regenerating notes:', error);
			this.error = messageOf(error, 'The analysis could not be written again.');
		} finally {
			this.regenerating = false;
		}
	};

	#take(answer: unknown) {
		const { model_used, provider_used } = toRecord(answer);
		this.#cards = analysisCardsIn(answer);
		this.#own = informative(artifactProvenance(answer, 'notes'));
		// A bare list says nothing about who wrote it
		if (Array.isArray(answer)) return;
		this.modelUsed = firstText(model_used) ?? this.#own?.model ?? null;
		this.providerUsed = firstText(provider_used) ?? this.#own?.provider ?? null;
	}
}
