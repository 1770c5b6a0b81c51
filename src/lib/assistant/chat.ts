export type ChatSession = {
	id: number | string;
	/** May be empty */
	title: string;
	started_at: string;
	last_message_at?: string | null;
};

/** Something of the user's that a message is about. */
export type EntityMention = { id: number | string; type: string };

export type NewChatSession = {
	title?: string;
	started_from?: string;
	started_from_ref?: number | string;
	linked_entities?: EntityMention[];
};

export type ChatMessage = {
	id: number;
	role: 'user' | 'assistant';
	content?: string;
	created_at?: string;
	payload?: {
		/** Follow-up questions */
		suggestions?: string[];
		intent?: unknown;
		retrieved_context?: unknown;
		tools_used?: unknown;
	};
};

/** Messages in the order in which they were written; the cursor leads to those before them. */
export type ChatMessagePage = {
	messages: ChatMessage[];
	next_cursor?: number | string | null;
	has_more: boolean;
};

/** The body of both ways to send a message. */
export type ChatMessageInput = {
	content: string;
	mentioned_entity_ids?: EntityMention['id'][];
	mentioned_entities?: EntityMention[];
};

export type ChatReply = {
	/** The stored id of the question; the reply's own is the next one */
	event_id: number;
	content: string;
	suggestions: string[];
	intent?: unknown;
	retrieved_context?: unknown;
	tools_used?: unknown;
};

export type ChatSearchHit = {
	session_id: ChatSession['id'];
	session_title?: string | null;
	snippet?: string | null;
};

export type ChatSearchAnswer = { results?: ChatSearchHit[] };

export type MentionCandidate = EntityMention & { label: string };
