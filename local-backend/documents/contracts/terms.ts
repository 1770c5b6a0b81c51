/** What a contract usually settles, in the order in which it does. */
export type Term = {
	title: string;
	/** Whether a sentence speaks of it */
	about: RegExp;
	/** What stands there as long as nobody has said anything about it */
	gap: string;
	question: string;
	/** Left out of a lean contract */
	isExtra?: true;
};

export const terms: Term[] = [
	{
		title: 'Payment',
		about:
			/[€$£]|\b(hundred|thousand|million|euros?|dollars?|kroner|eur|usd|dkk|pay|pays|paid|payment|price|prices|fee|fees|invoices?|costs?|rate|rent|salary|deposit)\b/i,
		gap: 'The price is [NEEDS: price], due within [NEEDS: payment_period] of the invoice.',
		question: 'What does it cost, and when is it paid?'
	},
	{
		title: 'Ownership',
		about: /\b(owns?|owner|ownership|belongs?|intellectual property|copyright|licen[cs]e)\b/i,
		gap: 'The results belong to [NEEDS: owner_of_results].',
		question: 'Who owns the results?',
		isExtra: true
	},
	{
		title: 'Confidentiality',
		about: /\b(confidential|confidentiality|secret|secrets|disclose)\b/i,
		gap: 'Both parties keep [NEEDS: confidential_information] to themselves.',
		question: 'What has to stay between the parties?',
		isExtra: true
	},
	{
		title: 'Ending the agreement',
		about: /\b(terminate|termination|notice|cancel|cancellation|ends? the (agreement|contract))\b/i,
		gap: 'Either party may end this agreement with a notice of [NEEDS: notice_period].',
		question: 'How can either party end the agreement?',
		isExtra: true
	},
	{
		title: 'Dates',
		about:
			/\b(january|february|march|april|june|july|august|september|october|november|december|monday|tuesday|wednesday|thursday|friday|saturday|sunday|spring|summer|autumn|winter|days?|weeks?|months?|years?|deadline|starts?|begins?|until)\b/i,
		gap: 'The work begins on [NEEDS: start_date] and is done by [NEEDS: end_date].',
		question: 'When does it begin, and when does it end?'
	}
];

export const termOf = (sentence: string) => terms.find(({ about }) => about.test(sentence));

/** What a contract says nothing about, not even that it is open. */
export const silentTerms = (text: string) => terms.filter(({ about }) => !about.test(text));
