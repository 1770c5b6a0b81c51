import type { Task } from './task.ts';

export type ChecklistStatus = 'open' | 'in_progress' | 'blocked' | 'waiting' | 'done' | 'abandoned';

/** A subtask. */
export type ChecklistItem = {
	id: number;
	label: string;
	status?: ChecklistStatus;
	/** Null at the top level */
	parent_id: number | null;
	/** Among those with the same parent, from 1 on */
	sort_order?: number;
};

export type TaskAttachment = {
	id: number;
	/** The backend's path of the bytes, which wants the sign-in */
	url: string;
	original_filename?: string;
	caption?: string | null;
	content_type?: string;
	kind?: 'image' | (string & {});
	size_bytes?: number;
};

/** A text that the assistant drafted for a task. */
export type TaskDraft = {
	/** Without it the draft can be neither saved nor accepted */
	draft_id?: number | string;
	/** "email" when missing */
	type?: string;
	subject?: string;
	body?: string;
	status?: 'pending' | 'failed' | 'edited' | 'accepted' | (string & {});
	/** Why it couldn't be written */
	error?: string;
	reasoning?: { summary?: string; signals_used?: string[] };
};

/** A plan, a brief or a piece of research by the assistant. */
export type TaskArtifact = {
	artifact_id: number | string;
	/** Words joined by underscores */
	artifact_type?: string;
	/** Any other value: not decided yet */
	status?: 'accepted' | 'rejected' | 'edited' | (string & {});
	version?: number;
	/** Both from 0 to 1 */
	confidence?: number;
	context_quality?: number;
	/** Markdown */
	content?: string;
	reasoning?: { thought_process?: string; signals_applied?: unknown[] };
};

/** Something that the assistant offers to do. */
export type PendingAction = {
	action_type: 'create_subtask' | 'schedule' | 'send_email' | 'research' | 'draft' | (string & {});
	parameters?: Record<string, unknown>;
	confidence?: number;
};

export type FlowItemType =
	'note' | 'thought' | 'decision' | 'ai_suggestion' | 'artifact' | 'external_status';

/** One entry of the conversation about a task. */
export type FlowItem = {
	id: number;
	type: FlowItemType;
	/** Markdown */
	content: string;
	extra_data?:
		| (Partial<TaskArtifact> & {
				attachments?: TaskAttachment[];
				draft?: TaskDraft;
				pending_actions?: PendingAction[];
		  })
		| null;
	/** The entry that this one replies to */
	parent_flow_item_id?: number | null;
	created_at: string;
	/** Null when the assistant wrote it */
	created_by_user_id?: number | null;
	created_by_user?: { profile_image?: string | null; avatar_url?: string | null } | null;
};

/** A task with all of its subtasks and one page of its conversation. */
export type TaskWorkflow = {
	task: Task;
	checklist_items: ChecklistItem[];
	flow_items: FlowItem[];
};
