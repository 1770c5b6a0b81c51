import { ConnectionError } from '../api/refusal.ts';
import { session } from '../storage.ts';

/**
 * Makes a record that mustn't be there twice. What got no answer may have been made all the same, so
 * the next try begins with a look for it, also after a reload.
 */
export function makeOnce<Input, Made>(
	kind: string,
	make: (input: Input) => Promise<Made>,
	find: (input: Input) => Promise<Made | undefined>
): (input: Input) => Promise<Made> {
	const place = `unanswered_${kind}`;
	return async (input) => {
		const found = session.get(place) ? await find(input) : undefined;
		session.set(place, 'true');
		try {
			const made = found ?? (await make(input));
			session.remove(place);
			return made;
		} catch (failure) {
			if (!(failure instanceof ConnectionError)) session.remove(place);
			throw failure;
		}
	};
}
