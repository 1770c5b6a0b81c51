import type { Context } from 'hono';
import type { ChatMessage, ChatSession, EntityMention } from '../../src/lib/assistant/chat.ts';
import type { Signed } from '../accounts/sessions.ts';
import { ownRow } from '../request.ts';
import { Table, type Person } from '../world.ts';

export type ChatRow = ChatSession & {
	id: number;
	last_message_at: string;
	user_id: number;
	/** What the whole chat is about */
	linked: EntityMention[];
};

export type MessageRow = ChatMessage & {
	content: string;
	/** Of a reply: when its last word has come, until when it isn't there yet */
	created_at: string;
	chat_id: number;
	/** A question that came by stream, which its sender may have seen break off */
	streamed: boolean;
};

export const chatTable = new Table<ChatRow>('chats');
export const messageTable = new Table<MessageRow>('chat_messages');

export const chatsOf = (person: Person) =>
	chatTable
		.list((chat) => chat.user_id === person.id)
		.sort((a, b) => Date.parse(b.last_message_at) - Date.parse(a.last_message_at) || b.id - a.id);

/** The chat of the path. */
export const ownChat = (c: Context<Signed>) =>
	ownRow(chatTable, c.req.param('id'), c.get('person'), 'chat');

export const messagesOf = (chat: ChatRow) =>
	messageTable.list(({ chat_id }) => chat_id === chat.id);

export const isWritten = ({ created_at }: MessageRow) => Date.parse(created_at) <= Date.now();

type Exchange = {
	question: string;
	answer: string;
	payload?: ChatMessage['payload'];
	streamed?: boolean;
	askedAt: number;
	/** How long the reply takes */
	ms: number;
};

/** Keeps a question and its reply at once, so that their numbers follow each other. */
export function addExchange(chat: ChatRow, exchange: Exchange): [MessageRow, MessageRow] {
	const { question, answer, payload, streamed = false, askedAt, ms } = exchange;
	const [asked, written] = [askedAt, askedAt + ms].map((time) => new Date(time).toISOString());
	const add = (details: Omit<MessageRow, 'id' | 'chat_id'>) =>
		messageTable.add({ ...details, chat_id: chat.id });
	chat.last_message_at = written!;
	return [
		add({ role: 'user', content: question, created_at: asked!, streamed }),
		add({ role: 'assistant', content: answer, created_at: written!, payload, streamed })
	];
}
