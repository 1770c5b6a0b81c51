import { authStore } from '../auth/auth-state.svelte.ts';
import { session } from '../storage.ts';

type Way<Made> = {
	make: () => Promise<Made>;
	/** Looks among what came after `from` for what an earlier try has made */
	find: (from: number) => Promise<Made | undefined>;
};

/** How far a list has come, for `from`: the backend counts on. */
export const lastId = (records: { id: number | string }[]) =>
	Math.max(0, ...records.map(({ id }) => Number(id)));

/**
 * Makes a record. The last try may have made it though its answer got lost, perhaps to a reload: who
 * sends the same to the same `place` again gets that one. `from` is where the new ones begin.
 */
export async function makeOnce<Made>(
	place: string,
	wish: unknown,
	from: number,
	{ make, find }: Way<Made>
): Promise<Made> {
	const key = `ql.unanswered.${place}:${authStore.userId}`;
	const text = JSON.stringify(wish);
	const last = session.getJson(key) as { text: string; from: number } | null;
	let made: Made | undefined;
	if (last?.text === text) made = await find(last.from);
	else session.set(key, JSON.stringify({ text, from }));
	made ??= await make();
	session.remove(key);
	return made;
}
