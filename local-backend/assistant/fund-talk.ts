/*
 * Answers questions about this year's opportunity fund, and changes it on the way. Without a fund
 * it can set one up from the question. With one it goes through the transactions that have no
 * bucket, asking about one at a time. The suggestions it offers are worded so that, sent back as
 * the next question, they book the transaction they name.
 */
import type { Person } from '../world.ts';
import { buckets, fundOf, fundTable, thisYear, uncertainIn } from './funds.ts';
import type { Reply } from './replies.ts';

const currencies: Record<string, string> = { '€': 'EUR', '£': 'GBP' };
const DEFAULT_BUDGET = 5000;

const reply = (content: string, suggestions: string[] = []): Reply => ({
	intent: 'fund',
	content,
	suggestions
});

const money = (minor: number, currency: string) =>
	new Intl.NumberFormat('en', { style: 'currency', currency, maximumFractionDigits: 0 }).format(
		minor / 100
	);

function setUp(person: Person, question: string): Reply {
	// "Set up an opportunity fund with €3,000" gives the sign € and the amount "3,000", so EUR and
	// 300000 minor units. Without a sign it is USD. Without a number, or with 0, the default
	// budget is taken.
	const [, sign = '$', amount] = /([$€£]?)\s*(\d[\d,]*)/.exec(question) ?? [];
	const budget = Number(amount?.replaceAll(',', '')) || DEFAULT_BUDGET;
	const fund = fundTable.add({
		user_id: person.id,
		name: 'Opportunity fund',
		year: thisYear(),
		currency: currencies[sign] ?? 'USD',
		budget_minor: budget * 100
	});
	return reply(
		`Your opportunity fund for ${fund.year} is there, with ${money(fund.budget_minor, fund.currency)} for ${buckets.join(', ')}. Import your bank transactions whenever you like, and I sort them.`
	);
}

/** Sets a fund up when it is asked for, and books what nobody knew how to book. */
export function replyAboutFund(person: Person, question: string): Reply | undefined {
	const fund = fundOf(person);
	const isAbout = /\bopportunity fund\b/i.test(question);
	if (!fund) {
		// No answer here means that the caller looks for another kind of reply.
		if (!isAbout) return;
		const isWanted = /\b(set up|create|make|start|begin|want|need)\b/i.test(question);
		return isWanted
			? setUp(person, question)
			: reply('You have no opportunity fund yet.', ['Set up an opportunity fund']);
	}

	// Taken before anything is booked, so that the next open one is still known afterwards.
	const [first, second] = uncertainIn(fund);
	const bucket = buckets.find((name) => question.toLowerCase().includes(name));
	// The quotation marks and the case must be exactly those of the suggestions.
	const asked = (text: string) => question.includes(`“${text}”`);
	const ask = (text: string) =>
		reply(
			`What was “${text}” good for?`,
			buckets.map((name) => `“${text}” was for ${name}`)
		);

	const booked = uncertainIn(fund).find(({ text }) => bucket && asked(text));
	if (booked) {
		booked.bucket = bucket!;
		// With A, B and C open, booking A leads on to B, and booking B or C leads back to A.
		const next = booked === first ? second : first;
		const done = `Booked under ${bucket}.`;
		if (!next) return reply(`${done} Nothing else is open.`);
		const { content, suggestions } = ask(next.text);
		return reply(`${done} ${content}`, suggestions);
	}
	const named = uncertainIn(fund).find(({ text }) => asked(text));
	if (named) return ask(named.text);
	if (!isAbout) return;
	return first
		? ask(first.text)
		: reply('Everything in your opportunity fund is booked. There is nothing to decide.');
}
