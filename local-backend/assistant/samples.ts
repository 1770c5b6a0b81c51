/*
 * Gives each new person two finished chats, so that there is something to read, search and page
 * through. Loading this module registers the callback, and it exports nothing. The talks go
 * through `addExchange` like real ones, only with times in the past, so their replies count as
 * written from the start.
 */
import { onNewPerson } from '../world.ts';
import { DAY_MS } from '../days.ts';
import { addExchange, chatTable } from './chats.ts';

type Talk = { title: string; daysAgo: number; exchanges: [question: string, answer: string][] };

/**
 * Its 23 exchanges make 46 messages, more than the 40 of one page, so this chat has an earlier
 * page to load. Shortened to 20 exchanges or fewer, it would fit on one.
 */
const weekly: Talk = {
	title: 'Looking back on the week',
	daysAgo: 3,
	exchanges: [
		['What did I finish this week?', 'Four tasks. The longest open one was the printer’s offer.'],
		['Is that more than last week?', 'One more than last week.'],
		['What took so long with the offer?', 'It waited nine days for an answer from Jonas.'],
		['How do I avoid that?', 'Ask one question at a time, and say by when you need the answer.'],
		['Who else keeps me waiting?', 'Nobody right now. Two others wait for you.'],
		['Which two?', 'Maja waits for the texts, Priya for the receipts.'],
		['What is quicker?', 'The receipts. They take ten minutes.'],
		['Done. What now?', 'The texts for Maja. Begin with the opening hours.'],
		['How long should they be?', 'Short: three sentences for each room were agreed.'],
		['Who agreed on that?', 'You and Maja, when the relaunch began.'],
		['Did we agree on pictures too?', 'Yes, one for each room, taken in the morning.'],
		['Why in the morning?', 'Because of the light, Maja said.'],
		['When is there time for it?', 'Thursday morning is free until eleven.'],
		['Is an hour enough?', 'For five rooms, yes, when the tables are set the evening before.'],
		['Who sets the tables?', 'Nobody has been asked yet.'],
		['Whom could I ask?', 'Bo helped the last time.'],
		['What else is on Thursday?', 'The weekly check-in at one.'],
		['What should I bring to it?', 'The list of holidays.'],
		['Where is that list?', 'Nobody has written it yet. Five lines are enough.'],
		['What did I put off again?', 'The glossary. It has been open for three weeks.'],
		['Should I drop it?', 'If nobody asks for it by Friday, let it go.'],
		['Good. Anything for Monday?', 'Begin with the offer, while Jonas is at his desk.'],
		['Thanks, that helps.', 'You are welcome. Have a quiet weekend.']
	]
};

const workshop: Talk = {
	title: 'Ideas for the workshop',
	daysAgo: 9,
	exchanges: [
		[
			'How do I open the workshop?',
			'With one customer quote. It takes ten seconds, and everybody knows for whom you are there.'
		],
		['And how do I end it?', 'Let everyone name the first step that they take tomorrow.']
	]
};

/**
 * Has to stay longer than a reply takes, or a question would be dated before the answer to the one
 * before it.
 */
const BETWEEN_MS = 90_000;

onNewPerson((person) => {
	// The older talk is added first, so that its rows are numbered before those of the newer one.
	for (const { title, daysAgo, exchanges } of [workshop, weekly]) {
		const start = Date.now() - daysAgo * DAY_MS;
		const started_at = new Date(start).toISOString();
		// The time of the last message is only a beginning: `addExchange` moves it on with each
		// reply.
		const times = { started_at, last_message_at: started_at };
		const chat = chatTable.add({ title, user_id: person.id, linked: [], ...times });
		// The last of the 23 questions comes 22 × 90 seconds, or 33 minutes, after the first, and
		// its reply two seconds later.
		for (const [i, [question, answer]] of exchanges.entries())
			addExchange(chat, { question, answer, askedAt: start + i * BETWEEN_MS, ms: 2000 });
	}
});
