import { postForEvents, readEvents } from '#lib/api/event-stream.ts';
import { apiClient, statusLine } from '#lib/api/json.ts';
import { tidied } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import type {
	ChatMessageInput,
	ChatMessagePage,
	ChatReply,
	ChatSearchAnswer,
	ChatSession,
	MentionCandidate,
	NewChatSession
} from '#lib/assistant/chat.ts';
import { tokenRefreshManager } from '#lib/auth/refresh.ts';

export type ChatId = ChatSession['id'];

/** A stream that brings no word for so long counts as broken */
const SILENCE_MS = 60_000;
/** The plain answer comes in one piece, once the whole reply is written */
const WHOLE_REPLY_MS = 120_000;
/** An "error" may be taken back by a "done" right behind it */
const AFTERTHOUGHT_MS = 500;

export const listSessions = () => apiClient.get<ChatSession[]>('/api/v1/chat/sessions', statusLine);

export const createSession = (chat: NewChatSession, signal: AbortSignal) =>
	apiClient.post<ChatSession>('/api/v1/chat/sessions', chat, { ...statusLine, signal });

export const deleteSession = (id: ChatId) =>
	apiClient.delete(path`/api/v1/chat/sessions/${id}`, statusLine);

export const listMessages = (id: ChatId, cursor?: ChatMessagePage['next_cursor']) =>
	apiClient.get<ChatMessagePage>(
		path`/api/v1/chat/sessions/${id}/messages` + query({ cursor }),
		statusLine
	);

export const searchChats = (q: string) =>
	apiClient.get<ChatSearchAnswer>(`/api/v1/chat/search${query({ q, limit: 20 })}`, statusLine);

export const findMentions = (q: string) =>
	apiClient.get<MentionCandidate[]>(`/api/v1/chat/mentions/autocomplete${query({ q, limit: 10 })}`);

export const askPlainly = (id: ChatId, message: ChatMessageInput, signal: AbortSignal) =>
	apiClient.post<ChatReply>(path`/api/v1/chat/sessions/${id}/messages`, message, {
		...statusLine,
		silenceMs: WHOLE_REPLY_MS,
		signal
	});

type Listener = {
	/** The backend has the message */
	ontaken: () => void;
	onwords: (text: string) => void;
};

/** Sends a message and hears the reply word by word. Fails unless the reply came whole. */
export async function streamReply(
	id: ChatId,
	message: ChatMessageInput,
	signal: AbortSignal,
	{ ontaken, onwords }: Listener
): Promise<ChatReply> {
	const silence = new AbortController();
	let timer: ReturnType<typeof setTimeout>;
	const waitFor = (ms: number) => {
		clearTimeout(timer);
		timer = setTimeout(() => silence.abort(new Error('The stream fell silent')), ms);
	};
	waitFor(SILENCE_MS);
	let problem: Error | undefined;
	try {
		const response = await postForEvents(
			path`/api/v1/chat/sessions/${id}/messages/stream`,
			message,
			await tokenRefreshManager.getValidToken(),
			AbortSignal.any([signal, silence.signal])
		);
		if (!response.ok || !response.body)
			throw new Error(`Stream HTTP ${response.status}: ${response.statusText}`);
		ontaken();
		for await (const { name, data } of readEvents(response.body)) {
			const record = parsed(data);
			if (name === 'done' && record) return record as ChatReply;
			if (name === 'token' && !problem && typeof record?.text === 'string') {
				waitFor(SILENCE_MS);
				onwords(record.text);
			}
			if (name === 'error') {
				problem = new Error(record?.error || 'stream error');
				waitFor(AFTERTHOUGHT_MS);
			}
		}
		throw new Error('Stream ended without a done event');
	} catch (failure) {
		throw problem ?? failure;
	} finally {
		clearTimeout(timer!);
	}
}

/** Nothing for what can't be read, which is passed over. */
function parsed(data: string): { text?: unknown; error?: string } | null {
	try {
		return tidied(JSON.parse(data));
	} catch {
		return null;
	}
}
