import type { Assignee } from '#lib/tasks/assignees.ts';
import type { FlowItem } from '#lib/tasks/workflow.ts';

type Reader = {
	id: string | null;
	picture?: string | null;
};

export type Author = { name: string; isAssistant: boolean; picture?: string | null };

export function authorOf(
	{ created_by_user_id: id, created_by_user: user }: FlowItem,
	reader: Reader,
	members: Assignee[]
): Author {
	if (id == null) return { name: 'AI Assistant', isAssistant: true };
	const isOwn = reader.id === null || reader.id === String(id);
	return {
		name: isOwn ? 'You' : (members.find((member) => member.id === id)?.name ?? 'Teammate'),
		isAssistant: false,
		picture: user?.profile_image || user?.avatar_url || (isOwn ? reader.picture : null)
	};
}
