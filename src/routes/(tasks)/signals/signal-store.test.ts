import { expect, test } from 'vitest';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { apiClient } from '#lib/api/json.ts';
import type { Signal, SignalBatch } from '#lib/tasks/signal.ts';
import { SignalStore } from './signal-store.svelte.ts';

const batch = (batch_id: number, ...ids: number[]): SignalBatch => ({
	batch_id,
	signals: ids.map((id) => ({ id, label: `Signal ${id}` }) as Signal),
	count: ids.length
});

function storeWith(answers: (SignalBatch[] | Promise<SignalBatch[]>)[]) {
	const ratings: unknown[] = [];
	let answerRating = async () => ({});
	const store = new SignalStore({
		get: async () => answers.shift(),
		post: async (address: string, body: unknown) => {
			ratings.push([address, JSON.parse(JSON.stringify(body))]);
			return answerRating();
		}
	} as unknown as Pick<typeof apiClient, 'get' | 'post'>);
	return { store, ratings, onRating: (answer: typeof answerRating) => (answerRating = answer) };
}

test('rating one after the other ends with none', async () => {
	const { store, ratings } = storeWith([[batch(1, 1, 2), batch(2, 3), batch(3, 4, 5)]]);
	await store.loadBatches();
	await store.validateSignal(1, 'rejected', '');
	expect(store.currentBatch?.count).toBe(1);
	await store.validateSignal(2, 'edited', 'Later');
	expect(store.currentSignal?.id).toBe(3);
	await store.validateSignal(3, 'accepted');
	await store.validateBatch(3, 'accepted');
	expect(store.currentSignal).toBeNull();
	expect([store.ratedCount, store.totalCount, store.remainingCount]).toEqual([5, 0, 0]);
	expect(ratings.slice(0, 2)).toEqual([
		['/api/v1/signals/1/validate', { action: 'rejected' }],
		['/api/v1/signals/2/validate', { action: 'edited', notes: 'Later' }]
	]);
});

test('a late rating takes none away from the list that came meanwhile', async () => {
	const { store, onRating } = storeWith([[batch(1, 1, 2)], [batch(2, 3, 4)]]);
	await store.loadBatches();
	const { promise, resolve } = Promise.withResolvers<object>();
	onRating(() => promise as Promise<object>);
	const rating = store.validateSignal(1, 'accepted');
	await store.loadBatches('tasks');
	resolve({});
	await rating;
	expect(store.currentBatch?.signals.map(({ id }) => id)).toEqual([3, 4]);
});

test('a refused rating leaves the signal, unless it was rated before; nothing outlives the sign-in', async () => {
	const { store, onRating } = storeWith([[batch(1, 1)]]);
	await store.loadBatches();
	onRating(() => Promise.reject(new ApiError('HTTP 500: Oh no', 500)));
	expect(await store.validateSignal(1, 'accepted')).toBeNull();
	expect(store.error).toBe('HTTP 500: Oh no');
	expect(store.currentSignal?.id).toBe(1);
	onRating(() => Promise.reject(new ApiError('HTTP 404: Not Found', 404)));
	expect(await store.validateBatch(1, 'accepted')).not.toBeNull();
	expect([store.error, store.currentSignal]).toEqual([null, null]);
	authStore.signIn({ access_token: 'other' });
	expect(store.currentSignal).toBeNull();
	expect(store.error).toBeNull();
});
