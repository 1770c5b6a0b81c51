import type { RequestOptions } from './json.ts';
import { refusalText } from './refusal.ts';

type Failure = Exclude<RequestOptions['failure'], string | undefined>;

type Words = {
	/** What a 404 says */
	missing?: string;
	/** Whether the backend's own words about what is missing go first */
	detailed?: boolean;
	/** Whether the message ends in the answer's text */
	quoting?: boolean;
	/** What the console is told, when that differs */
	log?: string;
};

/** What a refused request says: `refused('fetch team')` reads "Failed to fetch team: 500". */
export const refused =
	(doing: string, { missing, detailed, quoting, log }: Words = {}): Failure =>
	({ status }, { text, body }) => {
		if (status === 401) return 'Authentication required';
		if (status === 404 && missing) return (detailed && refusalText(body)) || missing;
		console.error(`${log ?? `Failed to ${doing}`}: ${status} - ${text}`);
		return `Failed to ${doing}: ${status}${quoting ? ` - ${text}` : ''}`;
	};

/** "Failed to create task: This project is archived", where the refusal says why. */
export function withReason(failure: string, body: unknown): string {
	const reason = refusalText(body);
	return reason ? `${failure}: ${reason}` : failure;
}

/** Like `refused`, but where the backend says in words what is wrong, these are enough. */
export function explained(...words: Parameters<typeof refused>): ReturnType<typeof refused> {
	const otherwise = refused(...words);
	return (response, answer) => {
		const text = otherwise(response, answer);
		const isPlain = response.status === 401 || response.status === 404;
		return (!isPlain && refusalText(answer.body)) || text;
	};
}

/** Leaves a trace of a failure on its way to the caller: "Error loading teams:" and what it was. */
export async function logged<Answer>(doing: string, request: Promise<Answer>): Promise<Answer> {
	try {
		return await request;
	} catch (error) {
		console.error(`Error ${doing}:`, error);
		throw error;
	}
}

export const traced = <Answer>(name: string, request: Promise<Answer>): Promise<Answer> =>
	logged(`in ${name}`, request);
