import { messageOf } from '../message-of.ts';

/** What went wrong for the user, and why when that can be said. */
export const because = (text: string, failure: unknown) =>
	[text, messageOf(failure, '')].filter(Boolean).join(' ');
