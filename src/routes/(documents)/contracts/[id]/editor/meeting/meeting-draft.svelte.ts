import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { holdReload } from '#lib/busy.ts';
import type { ContractChatEntry } from '#lib/documents/contract-editor.ts';
import { CONTRACT_TYPES } from '#lib/documents/contract-types.ts';
import type { MeetingContractReadiness } from '#lib/documents/contract.ts';
import * as meetingContracts from '#lib/documents/meeting-contracts.ts';
import { NoAgreementError } from '#lib/documents/meeting-contracts.ts';
import type { OpenContract } from '../open-contract.svelte.ts';

type Requests = Pick<
	typeof meetingContracts,
	| 'getLatestContract'
	| 'getContractReadiness'
	| 'createContractEditorFromMeeting'
	| 'submitContractAudioAnswer'
>;

type Wanted = { type: string; label: string };

/** The way from a meeting to its contract: the one that it has, or a new draft. */
export class MeetingDraft {
	/** Whether a type can be chosen */
	offersTypes = $state(false);
	readiness = $state.raw<MeetingContractReadiness>();
	/** Whether the meeting may hold no agreement */
	warns = $state(false);
	recommendedType = $state<string>();
	/** What was refused, since the meeting holds no agreement */
	refused = $state.raw<Wanted>();
	/** Drafts in spite of that */
	forcing = $state(false);
	readonly #writer = authStore.userId;
	readonly #meetingId: number;
	readonly #contract: OpenContract;
	readonly #onopen: (contractId: number) => void;
	readonly #requests: Requests;

	constructor(
		meetingId: number,
		contract: OpenContract,
		/** The contract is there, and has an address of its own */
		onopen: (contractId: number) => void,
		requests: Requests = meetingContracts
	) {
		this.#meetingId = meetingId;
		this.#contract = contract;
		this.#onopen = onopen;
		this.#requests = requests;
	}

	async open() {
		const { conversation } = this.#contract;
		// A spoken answer failed meanwhile, which says nothing about the draft
		if (this.#contract.flowState === 'generating') {
			this.#contract.loading = false;
			return;
		}
		try {
			const latest = await this.#requests.getLatestContract(this.#meetingId);
			if (latest) {
				const version = String(latest.current_version ?? latest.version ?? '0.0.1');
				this.#take(latest.contract_id ?? latest.id, latest.markdown, version, latest.chat_history);
				conversation.say(
					'system',
					`Contract loaded (version ${version}). You can continue editing or chatting.`
				);
				return;
			}
			conversation.say('system', 'Ready to create a contract from this meeting');
		} catch (error) {
			console.error('Error checking for existing contract:', error);
		}
		conversation.say('assistant', 'What type of contract would you like to create?');
		this.#offerTypes();
		this.#contract.loading = false;
		void this.#checkReadiness();
	}

	#offerTypes() {
		this.#contract.flowState = 'type_selection';
		this.offersTypes = true;
	}

	#take(id: number, markdown: string | undefined, version: string, history?: ContractChatEntry[]) {
		const { conversation, hasLeft } = this.#contract;
		if (hasLeft) return;
		if (history) conversation.take(history);
		this.#contract.take(id, markdown, version);
		this.#onopen(id);
	}

	async #checkReadiness() {
		try {
			const readiness = await this.#requests.getContractReadiness(this.#meetingId);
			this.readiness = readiness;
			this.warns = readiness.should_warn === true;
			const isKnown = CONTRACT_TYPES.some(({ id }) => id === readiness.recommended_type);
			if (isKnown) this.recommendedType = readiness.recommended_type;
		} catch (error) {
			console.error('Contract readiness check unavailable:', error);
		}
	}

	/** A type may also be one that nobody foresaw, in somebody's own words. */
	generate = async (type: string, label: string, force = false) => {
		if (this.#contract.flowState === 'generating') return;
		const { conversation } = this.#contract;
		this.offersTypes = false;
		this.forcing = force;
		if (!force) conversation.say('user', label);
		conversation.say('system', 'Generating contract from meeting content...');
		this.#contract.flowState = 'generating';
		const release = holdReload('drafting');
		try {
			const draft = await this.#requests.createContractEditorFromMeeting(
				this.#meetingId,
				undefined,
				type,
				force
			);
			const id = draft.contract_id ?? draft.id ?? draft.contractId;
			if (!id) throw new Error('No contract ID returned from server');
			this.refused = undefined;
			const version = `0.0.${draft.current_version ?? draft.total_versions ?? 1}`;
			const markdown = draft.current_markdown ?? draft.current_markdown_content;
			this.#take(id, markdown, version, draft.chat_history);
			conversation.say(
				'system',
				`Contract version ${version} created! You can now edit it directly or ask me to make changes.`
			);
		} catch (error) {
			this.#contract.flowState = 'type_selection';
			if (error instanceof NoAgreementError) {
				this.readiness = error.readiness;
				this.warns = true;
				this.refused = { type, label };
				conversation.say('assistant', error.message);
				return;
			}
			console.error('Contract generation error:', error);
			this.refused = undefined;
			this.#offerTypes();
			this.#contract.fail('Failed to generate contract. Please try again.');
		} finally {
			this.forcing = false;
			release();
		}
	};

	/** Answers what was understood, for the writer to send or change. */
	answer = async (audio: Blob): Promise<string | undefined> => {
		// A take that ends with the sign-in must not go out in the next person's name
		if (authStore.userId !== this.#writer) return;
		const { conversation } = this.#contract;
		conversation.say('system', 'Processing voice input...');
		try {
			const { transcription, answer } = await this.#requests.submitContractAudioAnswer(
				this.#meetingId,
				audio
			);
			if (!transcription) return;
			conversation.say('user', transcription);
			if (answer) conversation.say('assistant', answer);
			return transcription;
		} catch (error) {
			console.error('Voice input error:', error);
			this.#contract.fail('Failed to process voice input. Please try again.');
		}
	};
}
