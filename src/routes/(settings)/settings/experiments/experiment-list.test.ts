import { expect, test, vi } from 'vitest';
import { deferred } from '#lib/testing.ts';
import { ExperimentList } from './experiment-list.svelte.ts';

const experiment = (id: string) => ({
	id,
	title: id,
	description: '',
	enabled: false,
	user_set: false
});

test('each switch waits for its own answer, and a refused one alone goes back', async () => {
	const [calls, digest] = [deferred<boolean>(), deferred<boolean>()];
	const switchExperiment = vi.fn((id: string) => (id === 'calls' ? calls : digest).promise);
	const list = new ExperimentList({
		fetchExperiments: async () => [experiment('calls'), experiment('digest')],
		switchExperiment
	});
	await list.read();
	const [first, second] = list.data!;
	const changes = [list.toggle(first!), list.toggle(second!), list.toggle(first!)];
	expect(switchExperiment).toHaveBeenCalledTimes(2);
	expect(list.data!.map(({ enabled }) => enabled)).toEqual([true, true]);

	digest.resolve(Promise.reject(new Error('No')) as never);
	await changes[1];
	expect([...list.busy]).toEqual(['calls']);
	expect(list.toggleError).toBe('Could not save that change.');
	expect(list.data!).toMatchObject([{ enabled: true }, experiment('digest')]);

	// The backend has the last word
	calls.resolve(false);
	await Promise.all(changes);
	expect(list.data![0]).toMatchObject({ enabled: false, user_set: true });
});
