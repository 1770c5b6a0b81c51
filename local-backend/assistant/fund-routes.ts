/*
 * Serves the opportunity fund of a year and brings bank transactions into it in two steps. The
 * preview reads the file, keeps its rows as an import and says of each row whether the fund has it
 * already. The commit names rows of that import by their position, compares them again and books
 * the chosen ones. Nothing reaches the fund's transactions before the commit.
 */
import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import type { FundImportPreview } from '../../src/lib/assistant/fund.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { formOf, sentFile } from '../form.ts';
import { bodyOf, ownRow, refuse } from '../request.ts';
import { readFile } from '../store.ts';
import { Table } from '../world.ts';
import { readBankFile, type BadRow, type BankRow } from './bank-file.ts';
import {
	fundOf,
	fundTable,
	overviewOf,
	thisYear,
	transactionsOf,
	transactionTable,
	type Bucket
} from './funds.ts';

type Import = { id: number; fund_id: number; rows: (BankRow | BadRow)[] };
const imports = new Table<Import>('fund_imports');

/**
 * The first pattern that fits wins: "Conference dinner" goes to relationships, not to events. No
 * pattern leads to bets.
 */
const signs: [Bucket, RegExp][] = [
	['relationships', /\b(dinner|lunch|restaurant|gift|flowers|café|cafe|coffee)\b/i],
	['events', /\b(ticket|tickets|concert|conference|train|hotel|flight|festival)\b/i],
	['skills', /\b(course|book|books|training|class|workshop|lesson)\b/i]
];

/**
 * Money that came back gets no bucket, whatever its text says, and neither does a text without a
 * known word.
 */
const bucketOf = ({ text, amount_minor }: BankRow): Bucket | null =>
	(amount_minor > 0 && signs.find(([, sign]) => sign.test(text))?.[0]) || null;

export const fundRoutes = new Hono<Signed>();

fundRoutes.get('/api/v1/opportunity-funds/current', signedIn, (c) => {
	// A year that is no number equals no fund's year, so it ends in the same 404.
	const fund = fundOf(c.get('person'), Number(c.req.query('year') ?? thisYear()));
	return c.json(overviewOf(fund ?? refuse(404, 'There is no opportunity fund for this year.')));
});

const ownFund = (c: Context<Signed>) =>
	ownRow(fundTable, c.req.param('id'), c.get('person'), 'fund');

/**
 * Rows count as the same when date, text and amount are all equal.
 */
const keyOf = ({ date, text, amount_minor }: BankRow) => JSON.stringify([date, text, amount_minor]);

/** Each row with whether the fund has it. Who buys the same thing twice on a day finds both. */
function comparedWith(fund: { id: number }, { rows }: Import) {
	const known = transactionsOf(fundTable.get(fund.id)!).map(keyOf);
	return rows.map((row, position) => {
		const at = 'error' in row ? -1 : known.indexOf(keyOf(row));
		// Each known transaction answers for one row only. If the fund has one of two equal rows,
		// the first is a duplicate and the second is new.
		if (at >= 0) known.splice(at, 1);
		// The position stays valid as an id because the import keeps its rows in the order in
		// which they were read.
		return { id: String(position), row, duplicate: at >= 0 };
	});
}

fundRoutes.post('/api/v1/opportunity-funds/:id/imports/preview', signedIn, async (c) => {
	const fund = ownFund(c);
	const { file } = await formOf(c, v.object({ file: sentFile('The file is empty.') }));
	const rows = await readBankFile(file.name, readFile(file));
	const added = imports.add({ fund_id: fund.id, rows });
	return c.json({
		import_id: added.id,
		candidates: comparedWith(fund, added).map(({ row, ...candidate }) => ({
			...candidate,
			error: 'error' in row ? row.error : null,
			needs_confirmation: !('error' in row) && bucketOf(row) === null
		}))
	} satisfies FundImportPreview);
});

const commitBody = v.object({ candidate_ids: v.array(v.string()) });

fundRoutes.post('/api/v1/opportunity-funds/:id/imports/:import/commit', signedIn, async (c) => {
	const fund = ownFund(c);
	const { candidate_ids } = await bodyOf(c, commitBody);
	const sent = imports.get(c.req.param('import'));
	// An unknown import has no `fund_id` and fails here too, as does one that belongs to another
	// fund.
	if (sent?.fund_id !== fund.id) return refuse(404, 'No such import');
	// Another import may have brought some of them meanwhile
	const wanted = comparedWith(fund, sent).filter(
		({ id, duplicate }) => !duplicate && candidate_ids.includes(id)
	);
	for (const { row } of wanted)
		if (!('error' in row))
			transactionTable.add({ ...row, fund_id: fund.id, bucket: bucketOf(row) });
	return c.json({ imported: wanted.length });
});
