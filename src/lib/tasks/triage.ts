export type TriageMessage = {
	id?: number | string;
	role: 'user' | 'assistant';
	content: string;
	conversation_id?: number | string;
};

export type TriageConversation = { id: number | string; messages?: TriageMessage[] };

export type TriageReply = { response: string; conversation_id: number | string };
