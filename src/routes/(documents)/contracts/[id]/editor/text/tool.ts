import type { LucideIcon } from '@lucide/svelte';
import type { Command, EditorState } from '@milkdown/kit/prose/state';

/** A button above the text */
export type Tool = {
	label: string;
	icon: LucideIcon;
	run: Command;
	/** Whether the text at the selection is so already */
	isOn?: (state: EditorState) => boolean;
};

export function hasMark(state: EditorState, name: string): boolean {
	const { from, to, empty, $from } = state.selection;
	const type = state.schema.marks[name]!;
	if (empty) return !!type.isInSet(state.storedMarks ?? $from.marks());
	return state.doc.rangeHasMark(from, to, type);
}
