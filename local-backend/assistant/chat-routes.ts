/*
 * Serves a person's chats: listing, starting, reading, deleting, paging through their messages and
 * searching them. Requests pass `signedIn` first, and a path with a chat's number then goes
 * through `ownChat`, so the handlers work on rows that are already looked up for that person. Rows
 * lose their internal fields in `chatRecord` and `messageRecord` on the way out. New messages
 * aren't made here.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	ChatMessage,
	ChatMessagePage,
	ChatSearchAnswer,
	ChatSession
} from '../../src/lib/assistant/chat.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, limitOf } from '../request.ts';
import { snippet } from '../search.ts';
import {
	chatsOf,
	chatTable,
	isWritten,
	messagesOf,
	messageTable,
	ownChat,
	type ChatRow,
	type MessageRow
} from './chats.ts';

const PAGE = 40;

const chatRecord = ({ user_id: _owner, linked: _linked, ...chat }: ChatRow): ChatSession => chat;

const messageRecord = ({
	chat_id: _chat,
	streamed: _streamed,
	...message
}: MessageRow): ChatMessage => message;

export const chatRoutes = new Hono<Signed>();

chatRoutes.get('/api/v1/chat/sessions', signedIn, (c) =>
	c.json(chatsOf(c.get('person')).map(chatRecord))
);

const entityId = v.union([v.number(), v.string()]);
/**
 * Also checks the mentions that come with a sent message, so a change here changes both bodies.
 */
export const entities = v.array(v.object({ id: entityId, type: v.string() }));

const newChat = v.object({
	title: v.optional(v.string(), ''),
	started_from: v.optional(v.string()),
	started_from_ref: v.optional(entityId),
	linked_entities: v.optional(entities, [])
});

chatRoutes.post('/api/v1/chat/sessions', signedIn, async (c) => {
	const { title, linked_entities: linked } = await bodyOf(c, newChat);
	// One moment for both times, so a chat without messages still has its place in the order by
	// last message.
	const now = new Date().toISOString();
	const user_id = c.get('person').id;
	const chat = chatTable.add({ title, linked, user_id, started_at: now, last_message_at: now });
	return c.json(chatRecord(chat), 201);
});

chatRoutes.get('/api/v1/chat/sessions/:id', signedIn, (c) => c.json(chatRecord(ownChat(c))));

chatRoutes.delete('/api/v1/chat/sessions/:id', signedIn, (c) => {
	const chat = ownChat(c);
	// Messages are found through their chat's number only, so they go along with it.
	for (const { id } of messagesOf(chat)) messageTable.remove(id);
	chatTable.remove(chat.id);
	return c.body(null, 204);
});

/** The latest page, or the one before the cursor, which is a message's number. */
chatRoutes.get('/api/v1/chat/sessions/:id/messages', signedIn, (c) => {
	// Without a cursor everything is before Infinity. A cursor that is no number becomes NaN, and
	// the page is empty.
	const before = Number(c.req.query('cursor') ?? Infinity);
	const earlier = messagesOf(ownChat(c)).filter(
		(message) => isWritten(message) && message.id < before
	);
	// Of 46 messages numbered 1 to 46, the first page has 7 to 46 and the cursor 7. The next has 1
	// to 6 and no cursor.
	const messages = earlier.slice(-PAGE);
	const has_more = earlier.length > PAGE;
	return c.json({
		messages: messages.map(messageRecord),
		next_cursor: has_more ? messages[0]!.id : null,
		has_more
	} satisfies ChatMessagePage);
});

/** One hit for each chat: its latest message with all the words, or else its title. */
chatRoutes.get('/api/v1/chat/search', signedIn, (c) => {
	const words = (c.req.query('q') ?? '').toLowerCase().split(/\s+/).filter(Boolean);
	// All the words must be in the same text, in any order. Without words every text fits.
	const fits = (text: string) => words.every((word) => text.toLowerCase().includes(word));
	const results = chatsOf(c.get('person')).flatMap((chat) => {
		const message = messagesOf(chat).findLast(
			(written) => isWritten(written) && fits(written.content)
		);
		if (!message && !fits(chat.title)) return [];
		return {
			session_id: chat.id,
			session_title: chat.title,
			snippet: message ? snippet(message.content, words) : ''
		};
	});
	return c.json({ results: results.slice(0, limitOf(c, 20)) } satisfies ChatSearchAnswer);
});
