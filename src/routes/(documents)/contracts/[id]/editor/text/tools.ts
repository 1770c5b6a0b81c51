import type { LucideIcon } from '@lucide/svelte';
import Bold from '@lucide/svelte/icons/bold';
import Code from '@lucide/svelte/icons/code';
import Italic from '@lucide/svelte/icons/italic';
import List from '@lucide/svelte/icons/list';
import ListChecks from '@lucide/svelte/icons/list-checks';
import ListOrdered from '@lucide/svelte/icons/list-ordered';
import Minus from '@lucide/svelte/icons/minus';
import Quote from '@lucide/svelte/icons/text-quote';
import SquareCode from '@lucide/svelte/icons/square-code';
import Strikethrough from '@lucide/svelte/icons/strikethrough';
import Table from '@lucide/svelte/icons/table';
import { lift, setBlockType, toggleMark, wrapIn } from '@milkdown/kit/prose/commands';
import type { Node, Schema } from '@milkdown/kit/prose/model';
import { liftListItem } from '@milkdown/kit/prose/schema-list';
import { Selection, type Command, type EditorState } from '@milkdown/kit/prose/state';
import { link } from './links.ts';
import { toggleTasks } from './tasks.ts';
import { hasMark, type Tool } from './tool.ts';

type Place = { node: Node; at: number };

/** What the selection stands in, the innermost first */
function nearest({ selection: { $from } }: EditorState, ...names: string[]): Place | undefined {
	for (let depth = $from.depth; depth > 0; depth--) {
		const node = $from.node(depth);
		if (names.includes(node.type.name)) return { node, at: $from.before(depth) };
	}
}

/** Below what the selection stands in, so that nothing is replaced or torn apart */
function insertBelow({ tr, schema, doc, selection: { $to } }: EditorState, node: Node) {
	const at = $to.depth ? $to.after(1) : $to.pos;
	tr.insert(at, node);
	// Otherwise nobody could write on
	if (at === doc.content.size) tr.insert(tr.doc.content.size, schema.nodes.paragraph!.create());
	return tr.setSelection(Selection.near(tr.doc.resolve(at + 1))).scrollIntoView();
}

const mark = (label: string, icon: LucideIcon, name: string): Tool => ({
	label,
	icon,
	run: (state, dispatch) => toggleMark(state.schema.marks[name]!)(state, dispatch),
	isOn: (state) => hasMark(state, name)
});

const lists = ['bullet_list', 'ordered_list'];

/** The editor takes a list for what its first entry says that it is. */
function asList({ tr, schema }: EditorState, { node, at }: Place, name: string) {
	tr.setNodeMarkup(at, schema.nodes[name]);
	const isOrdered = name === 'ordered_list';
	node.forEach((entry, offset, index) =>
		tr.setNodeMarkup(at + 1 + offset, undefined, {
			...entry.attrs,
			listType: isOrdered ? 'ordered' : 'bullet',
			label: isOrdered ? `${index + 1}.` : '•'
		})
	);
	return tr;
}

const list = (label: string, icon: LucideIcon, name: string): Tool => {
	const isOn = (state: EditorState) => nearest(state, ...lists)?.node.type.name === name;
	return {
		label,
		icon,
		isOn,
		run: (state, dispatch) => {
			const { nodes } = state.schema;
			const other = nearest(state, ...lists);
			if (!other) return wrapIn(nodes[name]!)(state, dispatch);
			if (isOn(state)) return liftListItem(nodes.list_item!)(state, dispatch);
			dispatch?.(asList(state, other, name));
			return true;
		}
	};
};

const bullets = list('Bulleted list', List, 'bullet_list');

const quote: Tool = {
	label: 'Quote',
	icon: Quote,
	isOn: (state) => !!nearest(state, 'blockquote'),
	run: (state, dispatch) =>
		nearest(state, 'blockquote')
			? lift(state, dispatch)
			: wrapIn(state.schema.nodes.blockquote!)(state, dispatch)
};

const isCode = (state: EditorState) => !!nearest(state, 'code_block');

const codeBlock: Tool = {
	label: 'Code block',
	icon: SquareCode,
	isOn: isCode,
	run: (state, dispatch) =>
		setBlockType(state.schema.nodes[isCode(state) ? 'paragraph' : 'code_block']!)(state, dispatch)
};

const divider: Tool = {
	label: 'Divider line',
	icon: Minus,
	run: (state, dispatch) => {
		dispatch?.(insertBelow(state, state.schema.nodes.hr!.create()));
		return true;
	}
};

const TABLE_SIZE = 3;

function emptyTable({ nodes }: Schema): Node {
	const row = (type: string, cell: string) =>
		nodes[type]!.create(
			null,
			Array.from({ length: TABLE_SIZE }, () => nodes[cell]!.createAndFill()!)
		);
	const rows = Array.from({ length: TABLE_SIZE - 1 }, () => row('table_row', 'table_cell'));
	return nodes.table!.create(null, [row('table_header_row', 'table_header'), ...rows]);
}

/** Inside a table it adds a row. */
const table: Tool = {
	label: 'Table',
	icon: Table,
	isOn: (state) => !!nearest(state, 'table'),
	run: (state, dispatch) => {
		const { tr, schema } = state;
		const row = nearest(state, 'table_row', 'table_header_row');
		if (!row) dispatch?.(insertBelow(state, emptyTable(schema)));
		else {
			const cells = row.node.children.map(({ attrs }) =>
				schema.nodes.table_cell!.createAndFill({ alignment: attrs.alignment })!
			);
			const below = row.at + row.node.nodeSize;
			tr.insert(below, schema.nodes.table_row!.create(null, cells));
			dispatch?.(tr.setSelection(Selection.near(tr.doc.resolve(below + 1))).scrollIntoView());
		}
		return true;
	}
};

const tasks: Tool = {
	label: 'Task list',
	icon: ListChecks,
	isOn: (state) => nearest(state, 'list_item')?.node.attrs.checked != null,
	run: (state, dispatch, view) => {
		if (nearest(state, 'list_item')) return toggleTasks(state, dispatch);
		bullets.run(state, dispatch);
		return !!view && toggleTasks(view.state, dispatch);
	}
};

export const toolGroups: Tool[][] = [
	[
		mark('Bold', Bold, 'strong'),
		mark('Italic', Italic, 'emphasis'),
		mark('Strike', Strikethrough, 'strike_through')
	],
	[divider, quote],
	[bullets, list('Numbered list', ListOrdered, 'ordered_list'), tasks],
	[table, link],
	[mark('Inline code', Code, 'inlineCode'), codeBlock]
];

/** 0 for plain text */
export const headingLevel = (state: EditorState): number =>
	nearest(state, 'heading')?.node.attrs.level ?? 0;

export const setHeading =
	(level: number): Command =>
	(state, dispatch) => {
		const { heading, paragraph } = state.schema.nodes;
		return setBlockType(level ? heading! : paragraph!, level ? { level } : null)(state, dispatch);
	};
