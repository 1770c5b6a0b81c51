import { refused } from '../api/failures.ts';
import { refusalText } from '../api/refusal.ts';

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
