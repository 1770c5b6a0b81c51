import { ApiError, messageOf } from '#lib/api/refusal.ts';
import type {
	ContractDiffPreview,
	ExportReadiness,
	ExportReadinessIssue,
	NeedsPlaceholder
} from '#lib/documents/contract-editor.ts';
import { download } from '#lib/download.ts';
import type { OpenContract } from '../open-contract.svelte.ts';
import * as contractRequests from '../requests.ts';
import type { Answers } from '../requests.ts';

type Requests = Pick<
	typeof contractRequests,
	'getExportReadiness' | 'exportPdf' | 'fetchPdf' | 'fillGaps' | 'regenerateQuestions' | 'approve'
>;

/** What somebody typed about the gaps */
export type GapAnswers = {
	/** By question */
	answers: Answers;
	/** By the gap's id, else its key */
	needs: Answers;
};
type Form = { fields: GapAnswers; discard: () => void };

const filled = (answers: Answers): Answers =>
	Object.fromEntries(Object.entries(answers).filter(([, answer]) => answer.trim()));
const orNone = (answers: Answers) => (Object.keys(answers).length ? answers : undefined);

export const keyOf = ({ id, key }: NeedsPlaceholder) => id ?? key;

/** Who signs does so on paper. */
const isSignature = ({ key }: NeedsPlaceholder) => /signature|sign /i.test(key);

/** Brings a contract to its PDF, and the gaps that keep it from that to the assistant. */
export class PdfExport {
	exporting = $state(false);
	filling = $state(false);
	regenerating = $state(false);
	applying = $state(false);
	isOpen = $state(false);
	readiness = $state.raw<ExportReadiness>();
	error = $state('');
	/** The change that the assistant proposes */
	review = $state.raw<{ diff: ContractDiffPreview; messageId: number }>();
	reviewError = $state('');
	readonly #contract: OpenContract;
	readonly #form: Form;
	readonly #requests: Requests;

	constructor(contract: OpenContract, form: Form, requests: Requests = contractRequests) {
		this.#contract = contract;
		this.#form = form;
		this.#requests = requests;
	}

	get issues(): ExportReadinessIssue[] {
		return this.readiness?.issues ?? [];
	}
	get placeholders(): NeedsPlaceholder[] {
		const issue = this.issues.find(
			({ type, needs_placeholders }) => type === 'placeholder' && needs_placeholders
		);
		return issue?.needs_placeholders!.filter((need) => !isSignature(need)) ?? [];
	}
	get questions(): string[] {
		const issue = this.issues.find(
			({ type, details }) => type === 'clarifying_questions' && details?.length
		);
		return issue?.details ?? [];
	}
	get otherIssues() {
		return this.issues.filter(({ type }) => !fillable.includes(type));
	}
	get canBeFilled() {
		return this.issues.some(({ type }) => fillable.includes(type));
	}
	get filledNeeds(): Answers {
		return filled(this.#form.fields.needs);
	}
	get filledAnswers(): Answers {
		return filled(this.#form.fields.answers);
	}

	run = async (force = false) => {
		if (this.exporting || !this.#contract.id) return;
		this.exporting = true;
		try {
			await this.#contract.withSavedText(() => this.#export(this.#contract.id!, force));
		} catch (error) {
			console.error('Failed to export PDF:', error);
			const readiness = refusedReadiness(error);
			if (readiness) this.#ask(readiness);
			else this.#contract.reportFailure('Could not export the PDF.', () => this.run(force));
		} finally {
			this.exporting = false;
		}
	};

	async #export(id: number, force: boolean) {
		const readiness = force ? undefined : await this.#check(id);
		if (readiness && !readiness.is_ready) return this.#ask(readiness);
		const { pdf_url } = await this.#requests.exportPdf(id, force);
		const { file, name } = await this.#requests.fetchPdf(pdf_url);
		download(file, name ?? `contract_${id}.pdf`);
		this.isOpen = false;
		this.#contract.report('PDF downloaded');
	}

	async #check(id: number): Promise<ExportReadiness | undefined> {
		try {
			return await this.#requests.getExportReadiness(id);
		} catch (error) {
			console.error('Failed to check readiness:', error);
		}
	}

	#ask(readiness: ExportReadiness) {
		this.readiness = readiness;
		this.error = '';
		this.#dropOldAnswers();
		this.isOpen = true;
	}

	/** An answer stays as long as its question does. */
	#dropOldAnswers() {
		const { fields } = this.#form;
		const answers = Object.entries(fields.answers);
		fields.answers = Object.fromEntries(
			answers.filter(([question]) => this.questions.includes(question))
		);
	}

	/** Closes it, and what was typed is gone. */
	close = () => {
		this.isOpen = false;
		this.readiness = undefined;
		this.error = '';
		this.review = undefined;
		this.#form.discard();
	};

	exportAnyway = () => {
		this.isOpen = false;
		return this.run(true);
	};

	regenerate = async () => {
		if (this.regenerating) return;
		this.regenerating = true;
		this.error = '';
		try {
			const { questions, filtered_count = 0 } = await this.#requests.regenerateQuestions(
				this.#contract.id!,
				this.filledNeeds
			);
			if (filtered_count > 0)
				console.log(`Regenerated questions: ${filtered_count} filtered out due to NEEDS overlap`);
			if (!this.readiness) return;
			this.readiness = {
				...this.readiness,
				issues: this.issues.map((issue) =>
					issue.type === 'clarifying_questions' ? { ...issue, details: questions } : issue
				)
			};
			this.#dropOldAnswers();
		} catch (error) {
			console.error('[Regenerate Questions] Failed:', error);
			this.error = `Could not regenerate the questions. ${messageOf(error, 'Please try again.')}`;
		} finally {
			this.regenerating = false;
		}
	};

	/** Has the assistant write down what was filled in; it is shown before it counts. */
	fill = async () => {
		if (this.filling) return;
		this.error = '';
		const sent = { questions: orNone(this.filledAnswers), needs: orNone(this.filledNeeds) };
		if (!sent.questions && !sent.needs) {
			this.error =
				'Fill in at least one placeholder or question before sending this to the assistant.';
			return;
		}
		this.filling = true;
		try {
			const proposal = await this.#contract.withSavedText(() =>
				this.#requests.fillGaps(this.#contract.id!, sent)
			);
			this.reviewError = '';
			if (this.isOpen && proposal)
				this.review = { diff: proposal.diff_preview, messageId: proposal.message_id };
		} catch (error) {
			console.error('[AI Assistant] Failed:', error);
			this.error = `The assistant could not process that. ${messageOf(error, 'Please try again.')}`;
		} finally {
			this.filling = false;
		}
	};

	closeReview = () => {
		this.review = undefined;
		this.reviewError = '';
	};

	applyAndKeepEditing = async () => {
		if (!(await this.#apply('[Apply and Edit] Failed:'))) return;
		const { conversation } = this.#contract;
		conversation.say(
			'system',
			'Changes applied! You can now review and edit the contract before exporting.'
		);
		conversation.report.succeed(
			'Changes applied. Review the contract, then export when you are happy with it.'
		);
	};

	applyAndExport = async () => {
		if (!(await this.#apply('[Modal Chat] Failed to approve:'))) return;
		const readiness = await this.#check(this.#contract.id!);
		const isForced = readiness?.is_ready === false;
		if (isForced) {
			console.log('Remaining issues after approval:', readiness.issues);
			console.log('Proceeding with export anyway - user filled all visible issues');
		}
		await this.run(isForced);
	};

	async #apply(log: string): Promise<boolean> {
		if (this.applying || !this.review) return false;
		const { messageId } = this.review;
		this.applying = true;
		this.reviewError = '';
		try {
			await this.#contract.withSavedText(
				async () => {
					const { updated_markdown } = await this.#requests.approve(this.#contract.id!, messageId);
					if (updated_markdown) this.#contract.replace(updated_markdown);
					else await this.#contract.load();
				},
				() => this.#contract.conversation.isDecided(messageId)
			);
			this.close();
			return true;
		} catch (error) {
			console.error(log, error);
			this.reviewError = 'Could not apply those changes. Please try again.';
			return false;
		} finally {
			this.applying = false;
		}
	}
}

const fillable = ['placeholder', 'clarifying_questions'];

/** The backend may see gaps that the check before didn't. */
function refusedReadiness(error: unknown): ExportReadiness | undefined {
	if (!(error instanceof ApiError) || error.status !== 422) return;
	const { detail } = (error.body ?? {}) as { detail?: { readiness?: ExportReadiness } };
	return detail?.readiness;
}
