/*
 * Takes a transaction file from the choice through a preview to the import, with one busy flag
 * that keeps a second step from starting meanwhile. Choosing checks name and size before the
 * backend reads the file; carrying out commits the preview's candidates that are neither
 * duplicates nor faulty, then clears the state. Both run their request through #attempt, which
 * turns a failure into the error text instead of rejecting.
 */
import { messageOf } from '#lib/api/refusal.ts';
import type {
	FundImportCandidate,
	FundImportPreview,
	OpportunityFundOverview
} from '#lib/assistant/fund.ts';
import * as fundRequests from './requests.ts';

export type FundRequests = typeof fundRequests;

const LARGEST_BYTES = 10 * 1024 * 1024;
const types = ['csv', 'xls', 'xlsx'];

const isNew = ({ duplicate, error }: FundImportCandidate) => !duplicate && !error;

/** A bank's file on its way into the fund: chosen, looked over, imported. */
export class FundImport {
	/** What is looked over */
	preview = $state.raw<FundImportPreview>();
	fileName = $state('');
	busy = $state(false);
	error = $state<string | null>(null);
	#requests: FundRequests;

	constructor(requests = fundRequests) {
		this.#requests = requests;
	}

	get candidates() {
		return this.preview?.candidates ?? [];
	}
	get fresh() {
		return this.candidates.filter(isNew);
	}

	/** A file that is refused leaves the one that is looked over. */
	async choose({ fund }: OpportunityFundOverview, file: File) {
		if (this.busy) return;
		// A name without a dot is its own last part, so “csv” passes, while “csv.” ends in an
		// empty string and is refused.
		if (!types.includes(file.name.split('.').pop()!.toLowerCase())) {
			this.error = 'Choose a CSV or Excel file.';
			return;
		}
		if (file.size > LARGEST_BYTES) {
			this.error = 'Choose a transaction file smaller than 10 MB.';
			return;
		}
		await this.#attempt('Could not read that file.', async () => {
			// Assigned only after the request has succeeded, so a failure keeps the earlier
			// preview together with its name.
			this.preview = await this.#requests.previewImport(fund.id, file);
			this.fileName = file.name;
		});
	}

	/** Answers how many transactions were new. */
	async carryOut({ fund }: OpportunityFundOverview): Promise<number> {
		// Taken before the wait, because cancel empties the preview and fresh with it, and the
		// count is returned after that.
		const { preview, fresh } = this;
		if (this.busy || !preview || !fresh.length) return 0;
		const chosen = {
			candidate_ids: fresh.map(({ id }) => id),
			overrides: fresh
				.filter((candidate) => candidate.needs_confirmation)
				.map(({ id }) => ({ candidate_id: id, bucket_id: null, bet_id: null }))
		};
		const done = await this.#attempt('Could not import those transactions.', () =>
			this.#requests.commitImport(fund.id, preview.import_id, chosen)
		);
		if (!done) return 0;
		this.cancel();
		return fresh.length;
	}

	cancel = () => {
		this.preview = undefined;
		this.fileName = '';
		this.error = null;
	};

	async #attempt(failure: string, work: () => Promise<unknown>): Promise<boolean> {
		this.busy = true;
		this.error = null;
		try {
			await work();
			return true;
		} catch (error) {
			this.error = messageOf(error, failure);
			return false;
		} finally {
			this.busy = false;
		}
	}
}
