import { expect, test } from 'vitest';
import type { apiClient } from '#lib/api/json.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { TriageStore } from './triage-store.svelte.ts';

function storeWith(post: (body: object) => Promise<unknown>) {
	const sent: object[] = [];
	const client = {
		get: async () => ({ id: 8, messages: [{ id: 1, role: 'user', content: 'Earlier' }] }),
		delete: async () => ({}),
		post: (_address: string, body: object) => {
			sent.push(JSON.parse(JSON.stringify(body)));
			return post(body);
		}
	};
	const store = new TriageStore(
		client as unknown as Pick<typeof apiClient, 'get' | 'post' | 'delete'>
	);
	return { store, sent, texts: () => store.messages.map(({ content }) => content) };
}

test('a reply opens the conversation that the next question belongs to', async () => {
	const { store, sent, texts } = storeWith(async () => ({ response: 'Yes', conversation_id: 5 }));
	expect(await store.sendMessage('One?')).toBe('Yes');
	await store.sendMessage('Two?', store.activeConversation?.id);
	expect(sent).toEqual([{ message: 'One?' }, { message: 'Two?', conversation_id: 5 }]);
	expect(texts()).toEqual(['One?', 'Yes', 'Two?', 'Yes']);
	await store.deleteConversation(4);
	expect(texts()).toHaveLength(4);
	await store.deleteConversation(5);
	expect(texts()).toEqual([]);
});

test('a refused question leaves no trace but the reason', async () => {
	const { store, texts } = storeWith(async () => {
		throw new ApiError('HTTP 500: Internal Server Error', 500);
	});
	expect(await store.sendMessage('One?')).toBeNull();
	expect(texts()).toEqual([]);
	expect(store.error).toBe('HTTP 500: Internal Server Error');
	expect(store.loading).toBe(false);
});

test('a late reply reaches neither another conversation nor another person', async () => {
	let reply = Promise.withResolvers<unknown>();
	const { store, texts } = storeWith(() => reply.promise);
	const answer = { response: 'Yes', conversation_id: 5 };
	let asked = store.sendMessage('One?');
	await store.loadConversation(8);
	reply.resolve(answer);
	await asked;
	expect(texts()).toEqual(['Earlier']);
	expect(store.activeConversation?.id).toBe(8);

	reply = Promise.withResolvers();
	asked = store.sendMessage('Two?');
	authStore.signIn({ access_token: 'other' });
	reply.resolve(answer);
	expect(await asked).toBeNull();
	expect(texts()).toEqual([]);
});
