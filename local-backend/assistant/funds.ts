/*
 * Holds the funds and their transactions, and works out what is spent, left and still undecided.
 * Amounts are in minor units throughout. Nothing derived is stored: each overview adds up the
 * transactions anew, so booking one needs no second update.
 */
import type { OpportunityFundOverview } from '../../src/lib/assistant/fund.ts';
import { Table, type Person } from '../world.ts';

export const buckets = ['relationships', 'events', 'skills', 'bets'] as const;
export type Bucket = (typeof buckets)[number];

type FundRow = OpportunityFundOverview['fund'] & {
	id: number;
	user_id: number;
	budget_minor: number;
};

/** Money that was spent; what came back is below 0. */
export type Transaction = {
	id: number;
	fund_id: number;
	/** "2026-03-14" */
	date: string;
	text: string;
	amount_minor: number;
	/** None while nobody knows what it was good for */
	bucket: Bucket | null;
};

export const fundTable = new Table<FundRow>('funds');
export const transactionTable = new Table<Transaction>('fund_transactions');

/**
 * Read at each call, so a server that runs over New Year turns to the new year's fund by itself.
 */
export const thisYear = () => new Date().getFullYear();

export const fundOf = (person: Person, year = thisYear()): FundRow | undefined =>
	fundTable.list((fund) => fund.user_id === person.id && fund.year === year)[0];

export const transactionsOf = (fund: FundRow) =>
	transactionTable.list(({ fund_id }) => fund_id === fund.id);

export const uncertainIn = (fund: FundRow) =>
	transactionsOf(fund).filter(({ bucket }) => bucket === null);

export function overviewOf(fund: FundRow): OpportunityFundOverview {
	const { user_id: _owner, budget_minor, ...record } = fund;
	// Refunds lower the sum: with a budget of 500000, a purchase of 12000 and a refund of 2000
	// make 10000 spent, 2 percent, and 490000 available. Beyond the budget, `available_minor`
	// falls below 0.
	const spent = transactionsOf(fund).reduce((sum, { amount_minor }) => sum + amount_minor, 0);
	const uncertain = uncertainIn(fund);
	return {
		fund: record,
		summary: {
			progress_percent: (spent / budget_minor) * 100,
			spent_minor: spent,
			available_minor: budget_minor - spent,
			committed_minor: 0,
			awaiting_evaluation_count: uncertain.length
		},
		attention_items: uncertain.map(({ text }) => ({ prompt: `What was “${text}” good for?` }))
	};
}
