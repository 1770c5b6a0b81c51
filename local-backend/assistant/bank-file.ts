import { readSheet } from 'read-excel-file/node';
import { refuse } from '../request.ts';

/** A line of a bank's file; money that was spent counts up. */
export type BankRow = { date: string; text: string; amount_minor: number };

/** Why a line can't be read */
export type BadRow = { error: string };

type Cell = string | number | boolean | Date | null;

const columns = {
	date: /date|dato|datum|day|booked/i,
	text: /text|description|tekst|payee|merchant|purpose|details|name/i,
	amount: /amount|beløb|betrag|sum|value/i
};

/** The lines of a file whose cells are parted by the sign that its first line has most of. */
export function readCsv(file: string): string[][] {
	const head = file.slice(0, file.search(/\r|\n|$/));
	const counts = [',', ';', '\t'].map((sign) => ({ sign, count: head.split(sign).length }));
	const { sign } = counts.reduce((best, one) => (one.count > best.count ? one : best));
	const cell = new RegExp(`("(?:[^"]|"")*"|[^${sign}\\r\\n]*)(${sign}|\\r\\n|\\r|\\n|$)`, 'gy');
	const rows: string[][] = [[]];
	for (const [, value, end] of file.matchAll(cell)) {
		const isQuoted = value!.startsWith('"');
		rows.at(-1)!.push(isQuoted ? value!.slice(1, -1).replaceAll('""', '"') : value!.trim());
		if (end === '') break;
		if (end !== sign) rows.push([]);
	}
	return rows;
}

function dateIn(cell: Cell): string | undefined {
	if (cell instanceof Date) return cell.toISOString().slice(0, 10);
	const text = String(cell ?? '');
	const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text) ?? [];
	const [, d, m, y] = /^(\d\d?)[./-](\d\d?)[./-](\d{4})$/.exec(text) ?? [];
	const parts = year ? [year, month, day] : [y, m, d];
	const date = parts.map((part) => part?.padStart(2, '0')).join('-');
	const isDate = new Date(date).toString() !== 'Invalid Date';
	return isDate && new Date(date).toISOString().startsWith(date) ? date : undefined;
}

const LONGEST_AMOUNT = 30;

/** "1.234,50" and "1,234.50" are the same: the last sign before two digits parts the hundredths. */
function hundredthsIn(cell: Cell): number | undefined {
	const text = typeof cell === 'number' ? cell.toFixed(2) : String(cell ?? '').replace(/\s/g, '');
	if (text.length > LONGEST_AMOUNT) return;
	const [, minus, whole, part = ''] =
		/^[^\d-]*(-?)[^\d-]*(\d[\d.,']*?)(?:[.,](\d{1,2}))?\D*$/.exec(text) ?? [];
	if (!whole) return;
	const amount = Number(whole.replace(/\D/g, '')) * 100 + Number(part.padEnd(2, '0'));
	return minus ? -amount : amount;
}

function readRows([head = [], ...rows]: Cell[][]): (BankRow | BadRow)[] {
	const at = Object.fromEntries(
		Object.entries(columns).map(([name, sign]) => [
			name,
			head.findIndex((cell) => typeof cell === 'string' && sign.test(cell))
		])
	) as Record<keyof typeof columns, number>;
	if (Object.values(at).includes(-1))
		refuse(422, 'The first row has to name a date, a text and an amount.');

	const read = rows
		.filter((row) => row.some((cell) => cell !== null && cell !== ''))
		.map((row): BankRow | BadRow => {
			const date = dateIn(row[at.date] ?? null);
			const amount = hundredthsIn(row[at.amount] ?? null);
			if (!date) return { error: 'No date' };
			if (!amount) return { error: 'No amount' };
			return { date, text: String(row[at.text] ?? ''), amount_minor: amount };
		});
	// Accounts list what was spent below 0, cards above
	const isAccount = read.some((row) => 'amount_minor' in row && row.amount_minor < 0);
	return read.map((row) =>
		isAccount && 'amount_minor' in row ? { ...row, amount_minor: -row.amount_minor } : row
	);
}

function textOf(bytes: Uint8Array): string {
	try {
		return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
	} catch {
		return new TextDecoder('windows-1252').decode(bytes);
	}
}

export async function readBankFile(name: string, bytes: Uint8Array) {
	if (/\.csv$|^csv$/i.test(name)) return readRows(readCsv(textOf(bytes)));
	if (/\.xls$|^xls$/i.test(name))
		refuse(422, 'Old Excel files can’t be read. Save it as XLSX or CSV first.');
	const sheet = await readSheet(Buffer.from(bytes)).catch(() =>
		refuse(422, 'This is no Excel file.')
	);
	return readRows(sheet as Cell[][]);
}
