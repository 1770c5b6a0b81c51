/*
 * Makes the segments of a transcript. hear chooses the lines for a recording, either one of the
 * fixed conversations or the sentences that transcribe gives for another language, and timed
 * spreads them over its length. readNotes turns written text into segments of the same shape, one
 * for each line that isn't blank, with null for times and speaker.
 */
import { sentencesOf } from '../capture/thoughts.ts';
import { transcribe } from '../capture/transcripts.ts';
import type { Segment } from '../meetings/findings.ts';
import type { MediaRow } from './media.ts';

/**
 * Speakers count from 0, and timed makes labels of them: 1 becomes "SPEAKER_01".
 */
type Line = [speaker: number, text: string];

/** Nothing here understands speech: a recording gets one of these conversations. */
const conversations = {
	kickoff: [
		[0, "Good morning, everybody. Let's begin with the new website for the coffee shop."],
		[1, 'The second shop opens in spring, so we want the site two weeks before that.'],
		[2, 'Guests mostly want the opening hours and the menu. They rarely read the rest.'],
		[0, 'We go with the menu page first, and everything else follows.'],
		[1, 'What does the photographer cost for a whole morning?'],
		[2, 'About nine hundred, with the pictures for the printed menus.'],
		[0, 'That fits. We agreed on twelve thousand for the design and the first release.'],
		[1, 'Send the offer to Maja by Friday.'],
		[2, 'Maybe we could show the cake of the day right on the start page.'],
		[0, 'I like that, it gives people a reason to come back every morning.'],
		[0, 'Jonas, ask the printer for the old drawings, they would save us a week.'],
		[2, 'Could we have the texts in Danish and English from the first day?'],
		[0, 'We decided to write the Danish texts first and translate them afterwards.'],
		[1, 'Look into how other shops take orders for cakes.'],
		[2, 'Our regular guests still call us for that, mostly on Saturdays.'],
		[0, 'Book a room for the next round and bring the printed menus.'],
		[1, 'I will have two drafts of the start page by then.'],
		[2, 'That was quick. Until Thursday.']
	],
	menus: [
		[0, 'Hello, I am calling about the printed menus for the second shop.'],
		[1, 'I have the old ones in front of me. Would you like the same paper again?'],
		[0, 'A heavier one, please. The old menus looked tired after a month.'],
		[1, 'The heavier paper costs four hundred more for five hundred menus.'],
		[0, 'We go with the heavier paper then.'],
		[1, 'Send me the final prices by Wednesday, and the menus are with you a week later.'],
		[0, 'Could you deliver them before the opening on the fifteenth?'],
		[1, 'Yes, if the prices arrive in time. I keep a place on the machine for you.'],
		[0, 'Check the prices of the cakes with Maja today.'],
		[1, 'Thank you for the order, and good luck with the opening.']
	],
	review: [
		[0, 'Can you see my screen? This is the second draft of the start page.'],
		[1, 'The menu is where I would look for it, and the pictures are larger now.'],
		[0, 'Maybe the opening hours belong at the top, next to the address.'],
		[1, 'We decided to keep the headline short, so there is room for them.'],
		[0, 'Move the opening hours next to the address.'],
		[1, 'What happens on holidays? The two shops close on different days.'],
		[0, 'Ask Maja for the list of holidays by Monday.'],
		[1, 'The colours work well on my phone, also in the sun.'],
		[0, 'I will send you a link tonight, so that you can show it to the team.']
	],
	planning: [
		[0, 'Three things for today: the workshop, the new colleague and the newsletter.'],
		[1, 'The workshop has eleven guests so far, and the room fits sixteen people.'],
		[0, 'Invite the two clients from the autumn round as well.'],
		[1, 'Who looks after the new colleague in the first week?'],
		[0, 'I can do the first two days, and the design team takes over after that.'],
		[1, 'We agreed on a newsletter every other month from now on.'],
		[0, 'Write a first draft of the newsletter by Thursday.'],
		[1, 'Maybe we could add one picture from behind the counter each time.']
	]
} satisfies Record<string, Line[]>;

/**
 * This is the union of the four keys, because "satisfies" checks the object without widening its
 * keys to string.
 */
export type Conversation = keyof typeof conversations;

/**
 * The order of the keys decides what a file says. A file of 10 bytes gets 10 % 4 = 2, the third
 * one, "review"; without a file it is the first. Adding or moving a conversation therefore changes
 * the transcripts of files that name none.
 */
const names = Object.keys(conversations) as Conversation[];

/** The same file always says the same. */
const linesOf = ({ conversation, file }: MediaRow): Line[] =>
	conversations[conversation ?? names[(file?.size ?? 0) % names.length]!];

/**
 * Stands in for a duration that is missing or 0, in the same unit.
 */
const USUAL_LENGTH = 120;

/** Who speaks longer says more, so that the words keep pace with the recording. */
function timed(lines: Line[], length: number): Segment[] {
	// Length is shared out by characters. Lines of 30 and 90 characters over a length of 120 get
	// 30 and 90: the first runs from 0 to 28.5, the second from 30 to 115.5, as each ends after 95
	// percent of its share.
	const total = lines.reduce((sum, [, text]) => sum + text.length, 0);
	let at = 0;
	return lines.map(([speaker, text], position) => {
		const start = at;
		// The running position stays unrounded. Only the answered times are rounded to tenths, so
		// rounding errors don't add up over a long conversation.
		at += (text.length / total) * length;
		return {
			id: position + 1,
			start: Math.round(start * 10) / 10,
			// A breath between two sentences
			end: Math.round((start + (at - start) * 0.95) * 10) / 10,
			speaker: `SPEAKER_${String(speaker).padStart(2, '0')}`,
			text
		};
	});
}

export function hear(media: MediaRow): Segment[] {
	// No wanted language means English.
	const language = media.wanted_language ?? 'en';
	// transcribe is asked only for another language, and only when there is a file to give it.
	const foreign = language !== 'en' && media.file ? transcribe(media.file, language) : undefined;
	// When transcribe has nothing to offer, the recording falls back to a fixed conversation in
	// English. Its own sentences come without speakers, so all of them go to speaker 0.
	const lines = foreign
		? sentencesOf(foreign).map((sentence): Line => [0, sentence.trim()])
		: linesOf(media);
	// A duration of 0 must fall back too, which "??" would not do; otherwise every segment would
	// start and end at 0.
	return timed(lines, media.duration || USUAL_LENGTH);
}

/** Notes have paragraphs, but no times. */
export const readNotes = (text: string): Segment[] =>
	text
		.split(/\r?\n/)
		.filter((line) => line.trim())
		.map((line, position) => ({
			id: position + 1,
			start: null,
			end: null,
			speaker: null,
			text: line.trim()
		}));
