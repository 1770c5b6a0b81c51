/*
 * Drives the guide through a real FlowStore, with `fetch` replaced by canned answers per address.
 * `world` loads two atoms and records later requests in `sent`, so the tests can check which
 * requests went out and in what order, as well as what the messages show.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { json, tokenFor } from '#lib/testing.ts';
import { FlowStore } from '../atoms/flow-store.svelte.ts';

const STREAM = '/api/v1/guide/query-stream';
const ASK = '/api/v1/guide/query';
const COMMIT = '/api/v1/guide/commit';

/**
 * A function, because the body of a Response can be read just once and an address may be asked
 * repeatedly.
 */
type Answer = () => Response | Promise<Response>;

/** A store with two atoms, and a backend that answers as the test says. */
async function world(answers: Record<string, Answer>) {
	const sent: [string, unknown][] = [];
	vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
		if (address.startsWith('/api/v1/atoms')) return json([{ id: 'a1' }, { id: 'a2' }]);
		sent.push([address, JSON.parse(options.body as string)]);
		// An address without an answer gets a 500, which is how the tests make a request fail.
		return (answers[address] ?? (() => json({}, 500)))();
	});
	const store = new FlowStore();
	await store.loadAtoms();
	const texts = () => store.guide.messages.map(({ role, content }) => `${role}: ${content}`);
	return { store, guide: store.guide, sent, texts };
}

const stream =
	(...events: string[]): Answer =>
	() =>
		new Response(events.join(''));
const token = (text: string) => `event: token\ndata: ${JSON.stringify({ text })}\n\n`;
/**
 * The tagged proposal makes the guide ask again; the words shown from the stream are just 'Shall
 * we?'.
 */
const proposing = stream(
	token('<conversational>Shall we?</conversational><proposal>{"type":"start"}</proposal>')
);
const proposal = { action_type: 'start', label: 'Start', args: {}, confidence: 0.9 };
const answer = (id: string) => () =>
	json({ message: 'Shall we start?', proposal, conversation_id: `c${id}`, signal_id: `s${id}` });

beforeEach(() => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.spyOn(console, 'warn').mockImplementation(() => {});
	authStore.signIn({ access_token: tokenFor('ada') });
});

test('a proposal is committed, which takes the atom off the list', async () => {
	const { store, guide, sent, texts } = await world({
		[STREAM]: proposing,
		[ASK]: answer('1'),
		[COMMIT]: () => json({ committed: true })
	});
	guide.openGuide('a1');
	await guide.sendGuideMessage(' Well ');
	const query = { message: ' Well ', conversation_id: null, entity_type: 'atom', entity_id: 'a1' };
	expect(texts()).toEqual(['user:  Well ', 'assistant: Shall we start?']);
	expect(guide).toMatchObject({ pendingProposal: proposal, loading: false });

	await guide.acceptProposal();
	expect(sent).toEqual([
		[STREAM, query],
		[ASK, query],
		[COMMIT, { conversation_id: 'c1', signal_id: 's1' }]
	]);
	expect(store.allAtoms.map(({ id }) => id)).toEqual(['a2']);
	expect(store.atomsTotal).toBe(1);
	expect(guide).toMatchObject({ isOpen: false, activeAtomId: null, messages: [] });
});

// Columns: the streamed answer, the plain one, the replies left, the store's error. Undefined
// means a plain request would fail with 500, so the null error in the first row shows that none
// was made. The last two rows differ in whether the stream finished: a whole reply stays, a failed
// one is removed.
test.each<[string, Answer, Answer | undefined, string[], string | null]>([
	[
		'no proposal',
		stream(token('Hel'), token('lo'), 'event: x\ndata: {}\n\n'),
		undefined,
		['Hello'],
		null
	],
	['a refused stream', () => json({}, 401), answer('1'), ['Shall we start?'], null],
	[
		'an error amid the stream',
		stream(token('Hel'), 'event: error\ndata: {"error":"Busy"}\n\n', token('lo')),
		answer('1'),
		['Shall we start?'],
		null
	],
	['nothing that works', stream('event: error\ndata: {}\n\n'), undefined, [], 'HTTP 500'],
	['a streamed reply whose proposal is lost', proposing, undefined, ['Shall we?'], 'HTTP 500']
])('a reply with %s', async (_, streamed, asked, replies, error) => {
	const { store, guide, texts } = await world({
		[STREAM]: streamed,
		...(asked && { [ASK]: asked })
	});
	guide.openGuide('a1');
	await guide.sendGuideMessage('Well');
	expect(texts()).toEqual(['user: Well', ...replies.map((reply) => `assistant: ${reply}`)]);
	expect(store.error).toBe(error);
	expect(guide.loading).toBe(false);
});

test('a new conversation can’t accept the proposal of the last atom, however late it comes', async () => {
	let late = () => {};
	const waiting = new Promise<void>((resolve) => (late = resolve));
	const { guide, sent } = await world({
		[STREAM]: proposing,
		[ASK]: async () => {
			// The first message makes two requests, so its plain answer comes at once. The second
			// message's plain request is the fourth, and waits until `late` is called.
			if (sent.length > 2) await waiting;
			return answer('1')();
		}
	});
	guide.openGuide('a1');
	await guide.sendGuideMessage('Well');
	const second = guide.sendGuideMessage('And now?');
	// The plain request must be on its way before the guide moves to the other atom, or there
	// would be no late answer to ignore.
	await vi.waitFor(() => expect(sent).toHaveLength(4));
	guide.openGuide('a2');
	late();
	await second;
	// Returns early because both ids are null, so the count of requests stays at 4.
	await guide.acceptProposal();
	expect(sent).toHaveLength(4);
	expect(guide).toMatchObject({
		conversationId: null,
		signalId: null,
		pendingProposal: null,
		messages: []
	});
});
