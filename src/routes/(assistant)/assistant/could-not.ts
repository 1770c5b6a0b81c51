import { ApiError, messageOf } from '#lib/api/refusal.ts';

/** What a list says in its own place: a bare status would leave open what is missing. */
export const couldNot =
	(doing: string) =>
	(error: unknown): string =>
		error instanceof ApiError
			? `Could not ${doing}. ${error.message}`
			: messageOf(error, `Could not ${doing}.`);
