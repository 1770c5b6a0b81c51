/** Amounts are whole hundredths of the fund's currency. */
export type OpportunityFundOverview = {
	fund: { id: number | string; name: string; year: number; currency: string };
	summary: {
		/** Of the fund, in percent */
		progress_percent: number;
		spent_minor: number;
		available_minor: number;
		committed_minor: number;
		awaiting_evaluation_count: number;
	};
	/** What needs the user, the most important first */
	attention_items: { prompt?: string; message?: string; title?: string; bet_title?: string }[];
};

/** A row of a bank's file. */
export type FundImportCandidate = {
	id: string;
	/** In the fund already */
	duplicate: boolean;
	/** Why the row can't be read */
	error?: string | null;
	/** The backend is unsure how to book it */
	needs_confirmation: boolean;
};

export type FundImportPreview = { import_id: number | string; candidates: FundImportCandidate[] };

/** How to book an uncertain row; what is null is settled later. */
type FundImportOverride = { candidate_id: string; bucket_id: null; bet_id: null };

export type FundImportCommit = { candidate_ids: string[]; overrides: FundImportOverride[] };
