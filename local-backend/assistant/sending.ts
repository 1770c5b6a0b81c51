/*
 * Takes a message for a chat and answers it, either in one piece or word by word as a stream. Both
 * ways work out the whole reply at once and keep it with a time in the near future, when it counts
 * as written. Then they hold it back until that time. Because the exchange is kept before anything
 * is sent, a client whose stream breaks off can send the same message the plain way and get that
 * very reply.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { Hono, type Context } from 'hono';
import { streamSSE } from 'hono/streaming';
import * as v from 'valibot';
import type { ChatReply } from '../../src/lib/assistant/chat.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled } from '../request.ts';
import { entities } from './chat-routes.ts';
import {
	addExchange,
	isWritten,
	messagesOf,
	ownChat,
	type ChatRow,
	type MessageRow
} from './chats.ts';
import { mentioned } from './mentions.ts';
import { replyTo } from './replies.ts';

const WORD_MS = 30;
const THINKING_MS = 600;

/**
 * The pieces keep their spaces, so that joined they give the text again: "Hi there you" becomes
 * "Hi ", "there " and "you".
 */
const wordsOf = (text: string) => text.match(/\s*\S+\s*/g) ?? [];

const messageBody = v.object({
	content: filled('Write a message'),
	mentioned_entities: v.optional(entities, [])
});

type Sent = v.InferOutput<typeof messageBody>;

function answer(c: Context<Signed>, chat: ChatRow, sent: Sent, streamed: boolean) {
	const person = c.get('person');
	const named = mentioned(person, sent.mentioned_entities);
	const linked = mentioned(person, chat.linked);
	const { content, ...payload } = replyTo(person, sent.content, named, linked);
	// A reply of 20 words is dated 600 + 20 × 30 = 1200 ms after the question, about as long as
	// streaming it takes.
	return addExchange(chat, {
		question: sent.content,
		answer: content,
		payload,
		streamed,
		askedAt: Date.now(),
		ms: THINKING_MS + wordsOf(content).length * WORD_MS
	});
}

/** A broken request is followed by the same message, whose answer is there or under way. */
function answered(chat: ChatRow, { content }: Sent): [MessageRow, MessageRow] | undefined {
	// Relies on a question and its reply lying next to each other at the end. In an empty chat
	// there is no question, and nothing matches.
	const [question, reply] = messagesOf(chat).slice(-2);
	if (question?.content !== content) return;
	// The same words after a plain reply that is already written are a new question, and get a new
	// exchange.
	if (question.streamed || !isWritten(reply!)) return [question, reply!];
}

const written = ({ created_at }: MessageRow) =>
	wait(Math.max(0, Date.parse(created_at) - Date.now()));

/**
 * The number is the question's, while the text and the rest come from the reply.
 */
const replyRecord = ({ id }: MessageRow, { content, payload }: MessageRow): ChatReply => ({
	event_id: id,
	content,
	...payload,
	suggestions: payload?.suggestions ?? []
});

export const sending = new Hono<Signed>();

sending.post('/api/v1/chat/sessions/:id/messages', signedIn, async (c) => {
	const sent = await bodyOf(c, messageBody);
	const chat = ownChat(c);
	const [question, reply] = answered(chat, sent) ?? answer(c, chat, sent, false);
	await written(reply);
	return c.json(replyRecord(question, reply));
});

sending.post('/api/v1/chat/sessions/:id/messages/stream', signedIn, async (c) => {
	const sent = await bodyOf(c, messageBody);
	const [question, reply] = answer(c, ownChat(c), sent, true);
	return streamSSE(c, async (stream) => {
		await wait(THINKING_MS);
		for (const text of wordsOf(reply.content)) {
			// Only the sending stops. The reply stays in the chat and is readable from its time
			// on.
			if (stream.aborted) return;
			await stream.writeSSE({ event: 'token', data: JSON.stringify({ text }) });
			await wait(WORD_MS);
		}
		// Waits for what is left, so that whoever loads the messages after `done` finds the reply
		// among them.
		await written(reply);
		const done = JSON.stringify(replyRecord(question, reply));
		await stream.writeSSE({ event: 'done', data: done });
	});
});
