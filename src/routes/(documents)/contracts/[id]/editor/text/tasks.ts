import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, type Command } from '@milkdown/kit/prose/state';

type Item = { node: Node; at: number };

/** An entry of a list that can be done has `checked` as true or false, every other null. */
const checkedAs = (checked: boolean | null, { node }: Item) => ({ ...node.attrs, checked });

/** The entries that the selection touches, each without those around it */
function chosenItems({ doc, selection }: Parameters<Command>[0]): Item[] {
	const items: Item[] = [];
	doc.nodesBetween(selection.from, selection.to, (node, at) => {
		if (node.type.name === 'list_item' && node.firstChild) {
			const end = at + 1 + node.firstChild.nodeSize;
			if (end >= selection.from) items.push({ node, at });
		}
	});
	return items;
}

/** Turns the chosen entries into things to tick off, or back. */
export const toggleTasks: Command = (state, dispatch) => {
	const items = chosenItems(state);
	if (!items.length) return false;
	const checked = items.every(({ node }) => node.attrs.checked !== null) ? null : false;
	const { tr } = state;
	for (const item of items) tr.setNodeMarkup(item.at, undefined, checkedAs(checked, item));
	dispatch?.(tr);
	return true;
};

/** The box stands in the room that the entry has before its text. */
export const tickBoxes = new Plugin({
	props: {
		handleClickOn(view, _at, node, nodeAt, { target }) {
			const isBox = node.attrs.checked != null && view.nodeDOM(nodeAt) === target;
			if (!isBox || !view.editable) return false;
			const checked = checkedAs(!node.attrs.checked, { node, at: nodeAt });
			view.dispatch(view.state.tr.setNodeMarkup(nodeAt, undefined, checked));
			return true;
		}
	}
});
