import { aside } from '#lib/api/aside.ts';
import { ConnectionError } from '#lib/api/refusal.ts';

/**
 * What a change was answered with. When no answer came it may have been made all the same: then
 * `findOutcome` looks, and only where it finds nothing the change has failed.
 */
export async function answerOrOutcome<Answer>(
	change: Promise<Answer>,
	findOutcome: () => Promise<Answer | undefined>
): Promise<Answer> {
	try {
		return await change;
	} catch (failure) {
		const outcome =
			failure instanceof ConnectionError ? await aside(findOutcome(), undefined) : undefined;
		if (outcome === undefined) throw failure;
		return outcome;
	}
}
