import Link from '@lucide/svelte/icons/link';
import type { Command, EditorState } from '@milkdown/kit/prose/state';
import { hasMark, type Tool } from './tool.ts';

const typeOf = ({ schema }: EditorState) => schema.marks.link!;

/** The whole link around the cursor, or what is selected */
function extent(state: EditorState): [from: number, to: number] {
	const { from, to, empty, $from } = state.selection;
	if (!empty) return [from, to];
	const type = typeOf(state);
	let [start, end] = [from, from];
	$from.parent.forEach((node, offset) => {
		const at = $from.start() + offset;
		if (type.isInSet(node.marks) && at <= from && at + node.nodeSize >= from)
			[start, end] = [Math.min(start, at), Math.max(end, at + node.nodeSize)];
	});
	return [start, end];
}

/** Takes a link away; a new one needs an address first. */
export const link: Tool = {
	label: 'Link',
	icon: Link,
	isOn: (state) => hasMark(state, 'link'),
	run: (state, dispatch) => {
		dispatch?.(state.tr.removeMark(...extent(state), typeOf(state)));
		return true;
	}
};

/** People leave out what a browser adds by itself. */
export const asAddress = (typed: string): string =>
	/^(https?:|mailto:|tel:)/i.test(typed) ? typed : `https://${typed}`;

/** Without a selection the address is its own text. */
export const linkTo =
	(typed: string): Command =>
	(state, dispatch) => {
		const { tr, selection, schema } = state;
		const mark = typeOf(state).create({ href: asAddress(typed) });
		if (selection.empty) tr.replaceSelectionWith(schema.text(typed, [mark]), false);
		else tr.addMark(selection.from, selection.to, mark);
		dispatch?.(tr);
		return true;
	};
