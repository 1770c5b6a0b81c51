// @vitest-environment node
import { expect, test } from 'vitest';
import type { ChatMessage, ChatReply } from '../../src/lib/assistant/chat.ts';
import type { FundImportCandidate, FundImportPreview } from '../../src/lib/assistant/fund.ts';
import { backend } from '../app.ts';
import { freshPerson, signIn } from '../test-person.ts';

async function somebody() {
	const person = await freshPerson();
	const { token } = await signIn(person.username, person.password);
	const post = (path: string, body: BodyInit, type?: string) =>
		backend.request(path, {
			method: 'POST',
			headers: { Authorization: `Bearer ${token}`, ...(type && { 'Content-Type': type }) },
			body
		});
	return {
		...person,
		get: async (path: string) => (await person.ask('GET', `/api/v1/${path}`)).body,
		chat: async (details: object = {}) => {
			const { body } = await person.ask('POST', '/api/v1/chat/sessions', details);
			return `/api/v1/chat/sessions/${body.id}`;
		},
		stream: (chat: string, content: string) =>
			post(`${chat}/messages/stream`, JSON.stringify({ content }), 'application/json'),
		async preview(fund: number, name: string, content: BlobPart) {
			const form = new FormData();
			form.set('file', new File([content], name));
			const answer = await post(`/api/v1/opportunity-funds/${fund}/imports/preview`, form);
			return { status: answer.status, body: (await answer.json()) as FundImportPreview };
		}
	};
}

test.concurrent('a reply whose stream was left is whole, and isn’t asked for twice', async () => {
	const anna = await somebody();
	const chat = await anna.chat({ title: 'Today' });
	const content = 'What should I focus on today?';
	await (await anna.stream(chat, content)).body!.cancel();
	const messages = async () => (await anna.ask('GET', `${chat}/messages`)).body.messages;
	expect(await messages()).toMatchObject([{ role: 'user', content }]);

	const { body: reply } = await anna.ask('POST', `${chat}/messages`, { content });
	expect(reply.content).toMatch(/\(task #\d+\)/);
	expect(await messages()).toMatchObject([
		{ id: reply.event_id, role: 'user', content },
		{ id: reply.event_id + 1, role: 'assistant', content: reply.content }
	]);
	const { body: again } = await anna.ask('POST', `${chat}/messages`, { content: 'And then?' });
	expect(again.event_id).toBeGreaterThan(reply.event_id + 1);
});

test.concurrent('the words of a stream are those of its last event', async () => {
	const anna = await somebody();
	const text = await (await anna.stream(await anna.chat(), 'Hello')).text();
	const data = [...text.matchAll(/^data: (.*)$/gm)].map(([, json]) => JSON.parse(json!));
	const done = data.pop() as ChatReply;
	expect(data.map((token) => token.text).join('')).toBe(done.content);
});

test('a fresh person reads back through the longer chat, and finds a word in it', async () => {
	const anna = await somebody();
	const [weekly, workshop] = await anna.get('chat/sessions');
	expect(Date.parse(weekly.last_message_at)).toBeGreaterThan(Date.parse(workshop.last_message_at));
	const address = `chat/sessions/${weekly.id}/messages`;
	const latest = await anna.get(address);
	const earlier = await anna.get(`${address}?cursor=${latest.next_cursor}`);
	expect([latest.has_more, earlier.has_more, latest.messages.length]).toEqual([true, false, 40]);
	const ids = [...earlier.messages, ...latest.messages].map((message: ChatMessage) => message.id);
	expect(ids).toEqual([...new Set(ids)].sort((a, b) => a - b));
	expect((await anna.get('chat/search?q=glossary')).results).toEqual([
		{
			session_id: weekly.id,
			session_title: weekly.title,
			snippet: expect.stringContaining('glossary')
		}
	]);
});

test('chats and what may be mentioned are their owner’s', async () => {
	const [anna, bo] = [await somebody(), await somebody()];
	const { body: meeting } = await anna.ask('POST', '/api/v1/meetings', {
		name: 'Q3 planning',
		status: 'awaiting_recording'
	});
	const found = await anna.get('chat/mentions/autocomplete?q=pla');
	expect(found[0]).toEqual({ id: meeting.id, type: 'meeting', label: 'Q3 planning' });
	const chat = await anna.chat();
	for (const path of [chat, `${chat}/messages`])
		expect((await bo.ask('GET', path)).status).toBe(404);
	expect((await bo.ask('POST', `${chat}/messages`, { content: 'Hi' })).status).toBe(404);
	expect((await bo.ask('DELETE', chat)).status).toBe(404);

	const about = { content: 'Sum it up', mentioned_entities: [{ id: meeting.id, type: 'meeting' }] };
	expect((await anna.ask('POST', `${chat}/messages`, about)).body.content).toContain('Q3 planning');
	const his = (await bo.ask('POST', `${await bo.chat()}/messages`, about)).body;
	expect(his.content).not.toContain('Q3 planning');
});

const march = `Date;Text;Amount
2026-03-02;Dinner with Jonas;-420,50
2026-03-02;Dinner with Jonas;-420,50
14.03.2026;"Stand; half";-1.200,00
soon;Nobody knows;-1`;

test('a bank file is imported once, and what is uncertain is settled in the chat', async () => {
	const anna = await somebody();
	const current = `/api/v1/opportunity-funds/current?year=${new Date().getFullYear()}`;
	expect((await anna.ask('GET', current)).status).toBe(404);
	const chat = await anna.chat();
	const say = async (content: string): Promise<ChatReply> =>
		(await anna.ask('POST', `${chat}/messages`, { content })).body;
	await say('Set up a $7,000 annual opportunity fund for relationships and bets.');
	const { fund, summary } = (await anna.ask('GET', current)).body;
	expect(summary.available_minor).toBe(700_000);

	const { body: first } = await anna.preview(fund.id, 'march.csv', march);
	const flags = (preview: FundImportPreview) =>
		preview.candidates.map((one) => [one.duplicate, !!one.error, one.needs_confirmation]);
	expect(flags(first)).toEqual([
		[false, false, false],
		[false, false, false],
		[false, false, true],
		[false, true, false]
	]);
	const candidate_ids = first.candidates.map(({ id }: FundImportCandidate) => id);
	const commit = `/api/v1/opportunity-funds/${fund.id}/imports/${first.import_id}/commit`;
	const spent = async () => (await anna.ask('GET', current)).body.summary.spent_minor;
	for (let time = 0; time < 2; time++) {
		await anna.ask('POST', commit, { candidate_ids, overrides: [] });
		expect(await spent()).toBe(204_100);
	}
	const { body: second } = await anna.preview(fund.id, 'march.csv', march);
	expect(second.candidates.filter(({ duplicate }) => duplicate)).toHaveLength(3);

	const { content, suggestions } = await say('I imported 3 opportunity fund transactions.');
	expect(content).toContain('“Stand; half”');
	await say(suggestions.at(-1)!);
	expect((await anna.ask('GET', current)).body.attention_items).toEqual([]);

	expect(await anna.preview(fund.id, 'old.xls', 'x')).toMatchObject({
		status: 422,
		body: { detail: expect.stringContaining('XLSX') }
	});
	expect((await anna.preview(fund.id, 'broken.xlsx', 'x')).status).toBe(422);
	expect((await (await somebody()).preview(fund.id, 'march.csv', march)).status).toBe(404);
});
