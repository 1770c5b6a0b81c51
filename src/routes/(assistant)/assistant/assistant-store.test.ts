import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatMessage } from '#lib/assistant/chat.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { isReloadHeld } from '#lib/busy.ts';
import { json, tokenFor } from '#lib/testing.ts';
import { AssistantStore, assistantStore } from './assistant-store.svelte.ts';

const CHATS = '/api/v1/chat/sessions';
const chat = (id: number) => ({ id, title: `Chat ${id}`, started_at: '2026-03-01T10:00:00Z' });

type Answer = (signal?: AbortSignal) => Response | Promise<Response>;

/** What each address answers; a list is used up one by one. */
let answers: Record<string, Answer | Answer[]>;
let sent: string[];

beforeEach(() => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.spyOn(console, 'warn').mockImplementation(() => {});
	sent = [];
	answers = {};
	vi.stubGlobal('fetch', async (address: string, { method = 'GET', body, signal }: RequestInit) => {
		const name = `${method} ${address.replace(CHATS, '')}`;
		const { content } = JSON.parse((body as string) ?? '{}');
		sent.push(content ? `${name} ${content}` : name);
		const answer = answers[name];
		const next = Array.isArray(answer) ? answer.shift() : answer;
		signal?.throwIfAborted();
		return next?.(signal ?? undefined) ?? json({}, 500);
	});
	authStore.signIn({ access_token: tokenFor('ada') });
});
afterEach(() => void vi.useRealTimers());

const page = (...texts: string[]): Answer => {
	const messages = texts.map((content, i): ChatMessage => ({
		id: i + 1,
		role: i % 2 ? 'assistant' : 'user',
		content
	}));
	return () => json({ messages, has_more: false });
};

/** A reply that comes as the test says */
function stream() {
	let out!: ReadableStreamDefaultController<Uint8Array>;
	const say = (event: string, data: unknown) =>
		out.enqueue(new TextEncoder().encode(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`));
	const answer: Answer = (signal) => {
		const body = new ReadableStream<Uint8Array>({ start: (controller) => void (out = controller) });
		signal?.addEventListener('abort', () => out.error(signal.reason));
		return new Response(body);
	};
	return {
		answer,
		word: (text: string) => say('token', { text }),
		fail: () => say('error', { error: 'Busy' }),
		finish: (content: string, event_id = 3) => say('done', { event_id, content, suggestions: [] }),
		end: () => out.close()
	};
}

const whole =
	(content: string, event_id = 3): Answer =>
	() =>
		json({ event_id, content, suggestions: [] });

const shown = () => assistantStore().chat.messages.map(({ content }) => content);

async function openChat(id: number, ...texts: string[]) {
	answers[`GET /${id}/messages`] = page(...texts);
	assistantStore().selectSession(chat(id));
	await vi.waitFor(() => expect(assistantStore().chat.stored.loading).toBe(false));
}

type Speech = ReturnType<typeof stream>;

test.each<[string, (speech: Speech) => void, string[]]>([
	['comes whole', (speech) => speech.finish('Hello you'), []],
	['breaks off', (speech) => speech.end(), ['POST /1/messages Hi']],
	['fails', (speech) => speech.fail(), ['POST /1/messages Hi']],
	[
		'fails and is there all the same',
		(speech) => {
			speech.fail();
			speech.finish('Hello you');
		},
		[]
	]
])('a reply that %s stands there once', async (_, go, more) => {
	await openChat(1, 'A', 'B');
	const speech = stream();
	answers['POST /1/messages/stream'] = speech.answer;
	answers['POST /1/messages'] = whole('Hello you');
	const store = assistantStore();
	const safe = store.sendMessage('Hi');
	expect(shown()).toEqual(['A', 'B', 'Hi']);
	expect(store.chat.isWaiting).toBe(true);
	expect(await safe).toBe(true);
	speech.word('Hel');
	await vi.waitFor(() => expect(shown()).toEqual(['A', 'B', 'Hi', 'Hel']));
	// A reload leaves nothing but the storage
	const reloaded = new AssistantStore();
	reloaded.selectSession(chat(1));
	await vi.waitFor(() => expect(reloaded.chat.failed?.question.content).toBe('Hi'));
	expect(isReloadHeld()).toBe(true);
	go(speech);
	await vi.waitFor(() => expect(store.sendingMessage).toBe(false));
	expect(shown()).toEqual(['A', 'B', 'Hi', 'Hello you']);
	expect(store.chat.messages.map(({ id }) => id)).toEqual([1, 2, 3, 4]);
	expect(sessionStorage).toHaveLength(0);
	expect(sent.filter((name) => name.startsWith('POST'))).toEqual([
		'POST /1/messages/stream Hi',
		...more
	]);
	expect(isReloadHeld()).toBe(false);
});

test('a silent stream counts as broken after a minute without a word', async () => {
	await openChat(1);
	vi.useFakeTimers();
	const speech = stream();
	answers['POST /1/messages/stream'] = speech.answer;
	answers['POST /1/messages'] = whole('Hello');
	void assistantStore().sendMessage('Hi');
	await vi.advanceTimersByTimeAsync(50_000);
	speech.word('He');
	await vi.advanceTimersByTimeAsync(50_000);
	expect(shown()).toEqual(['Hi', 'He']);
	await vi.advanceTimersByTimeAsync(10_000);
	expect(shown()).toEqual(['Hi', 'Hello']);
});

test('a message that failed both ways is sent once more', async () => {
	await openChat(1);
	answers['POST /1/messages'] = [() => json({}, 503), whole('Hello')];
	const store = assistantStore();
	expect(await store.sendMessage('Hi')).toBe(true);
	await vi.waitFor(() => expect(store.chat.failed?.error).toMatch('HTTP 503'));
	await openChat(2);
	expect(store.chat.failed).toBeUndefined();
	await openChat(1);
	expect(shown()).toEqual(['Hi']);
	// A reload leaves nothing but the storage
	const reloaded = new AssistantStore();
	reloaded.selectSession(chat(1));
	await vi.waitFor(() => expect(reloaded.chat.stored.loading).toBe(false));
	expect(reloaded.chat.failed?.question.content).toBe('Hi');
	store.retryMessage();
	await vi.waitFor(() => expect(shown()).toEqual(['Hi', 'Hello']));
	expect(store.chat.failed).toBeUndefined();
	await vi.waitFor(() => expect(sessionStorage).toHaveLength(0));
});

test('a reply whose way here failed is fetched, not asked for again', async () => {
	await openChat(1, 'Hi', 'Hello');
	const store = assistantStore();
	await store.sendMessage('Hi');
	await vi.waitFor(() => expect(store.sendingMessage).toBe(false));
	answers['GET /1/messages'] = page('Hi', 'Hello', 'Hi', 'Hello again');
	sent = [];
	store.retryMessage();
	await vi.waitFor(() => expect(shown()).toEqual(['Hi', 'Hello', 'Hi', 'Hello again']));
	expect(sent).toEqual(['GET /1/messages']);
});

test.each([
	['nothing', []],
	['the question', ['Hi']],
	['both', ['Hi', 'Hello']]
])('back in a chat that has stored %s, all stands there once', async (_, stored) => {
	const before = ['Hi', 'Hello'];
	await openChat(1, ...before);
	const speech = stream();
	answers['POST /1/messages/stream'] = speech.answer;
	const store = assistantStore();
	await store.sendMessage('Hi');
	speech.word('Hel');
	await openChat(2, 'Other');
	expect(shown()).toEqual(['Other']);
	expect(store.chat.isWaiting).toBe(false);
	await openChat(1, ...before, ...stored);
	expect(shown()).toEqual([...before, 'Hi', 'Hel']);
	await openChat(2, 'Other');
	speech.finish('Hello');
	await vi.waitFor(() => expect(store.sendingMessage).toBe(false));
	expect(shown()).toEqual(['Other']);
	await openChat(1, ...before, 'Hi', 'Hello');
	expect(shown()).toEqual([...before, 'Hi', 'Hello']);
});

test('the latest choice wins', async () => {
	const late = Promise.withResolvers<Response>();
	answers['GET /1/messages'] = () => late.promise;
	const store = assistantStore();
	store.selectSession(chat(1));
	expect(shown()).toEqual([]);
	await openChat(2, 'Two');
	late.resolve(await page('One')());
	await new Promise((resolve) => setTimeout(resolve));
	expect(shown()).toEqual(['Two']);
});

test('the first message belongs to the chat that it makes', async () => {
	const made = Promise.withResolvers<Response>();
	answers['GET '] = () => json([chat(1)]);
	answers['POST '] = () => made.promise;
	answers['POST /7/messages/stream'] = () => json({}, 401);
	answers['POST /7/messages'] = whole('Hello');
	const store = assistantStore();
	await store.loadSessions();
	const safe = store.sendMessage('Hi');
	expect(store.sendingMessage).toBe(true);
	expect(shown()).toEqual(['Hi']);
	await openChat(1, 'One');
	made.resolve(json(chat(7)));
	expect(await safe).toBe(true);
	await vi.waitFor(() => expect(store.sendingMessage).toBe(false));
	expect(shown()).toEqual(['One']);
	expect(store.list.sessions.data!.map(({ id }) => id)).toEqual([7, 1]);
});

test('what was said about an atom is left with it', async () => {
	answers['POST '] = () => json(chat(7));
	answers['POST /7/messages'] = whole('Hello');
	const store = assistantStore();
	store.openAtom('1');
	await store.sendMessage('Hi');
	store.clearAtomContext();
	expect(shown()).toEqual([]);
});

test('no chats are called missing while the search for them waits for the next key', async () => {
	vi.useFakeTimers();
	const found = Promise.withResolvers<Response>();
	answers['GET /api/v1/chat/search?q=a&limit=20'] = () => found.promise;
	const { search } = assistantStore();
	search.updateSearch('a');
	await vi.advanceTimersByTimeAsync(250);
	search.updateSearch('ab');
	found.resolve(json({ results: [] }));
	await vi.advanceTimersByTimeAsync(100);
	expect(search.searching).toBe(true);
});

test('words that found no chat go back', async () => {
	const store = assistantStore();
	expect(await store.sendMessage('Hi')).toBe(false);
	expect(shown()).toEqual([]);
	expect(store.error).toMatch('HTTP 500');
});

test.each([
	['before the message has arrived', false],
	['amid the reply', true]
])('nothing is sent under the next person’s name, who comes %s', async (_, arrived) => {
	await openChat(1);
	const speech = stream();
	answers['POST /1/messages/stream'] = arrived
		? speech.answer
		: (signal) =>
				new Promise((_, reject) => {
					signal!.addEventListener('abort', () => reject(signal!.reason));
				});
	const store = assistantStore();
	const safe = store.sendMessage('Hi');
	await vi.waitFor(() => expect(sent).toHaveLength(2));
	authStore.signIn({ access_token: tokenFor('bo') });
	expect(await safe).toBe(arrived);
	await vi.waitFor(() => expect(store.sendingMessage).toBe(false));
	expect(sent).toHaveLength(2);
	expect(shown()).toEqual([]);
	expect(isReloadHeld()).toBe(false);
});
