import {
	defaultValueCtx,
	Editor,
	editorViewCtx,
	editorViewOptionsCtx,
	remarkStringifyOptionsCtx,
	rootCtx,
	serializerCtx
} from '@milkdown/kit/core';
import { clipboard } from '@milkdown/kit/plugin/clipboard';
import { history } from '@milkdown/kit/plugin/history';
import { commonmark, headingIdGenerator } from '@milkdown/kit/preset/commonmark';
import { gfm } from '@milkdown/kit/preset/gfm';
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, type EditorState } from '@milkdown/kit/prose/state';
import { $prose, $remark, replaceAll } from '@milkdown/kit/utils';
import { codeBlocks } from './code-blocks.ts';
import { keepSentences, withPlainGaps } from './contract-markdown.ts';
import { tickBoxes } from './tasks.ts';

type Options = {
	/** Accessible name */
	label: string;
	placeholder: string;
	markdown: string;
	/** The text or the selection is another; it comes for every letter */
	onupdate: (state: EditorState, isOtherText: boolean) => void;
};

/** A text that somebody edits as it will look, and that is read and put as markdown. */
export class RichText {
	readonly editor: Editor;
	/** What was put, and what the editor makes of it, which has its own way to write markdown */
	#put: { markdown: string; doc: Node; written?: string };

	private constructor(editor: Editor, markdown: string) {
		this.editor = editor;
		this.#put = { markdown, doc: this.view.state.doc };
	}

	static async open(root: HTMLElement, { label, placeholder, markdown, onupdate }: Options) {
		const watch = new Plugin({
			view: () => ({
				update: ({ state }, before) => onupdate(state, !state.doc.eq(before.doc))
			})
		});
		const editor = await Editor.make()
			.config((ctx) => {
				ctx.set(rootCtx, root);
				ctx.set(defaultValueCtx, markdown);
				// Nothing leads to a heading, and to number them all anew would take its time
				ctx.set(headingIdGenerator.key, () => '');
				ctx.update(remarkStringifyOptionsCtx, (options) => ({
					...options,
					bullet: '-' as const,
					rule: '-' as const
				}));
				ctx.update(editorViewOptionsCtx, (options) => ({
					...options,
					attributes: ({ doc }: EditorState) => ({
						role: 'textbox',
						'aria-multiline': 'true',
						'aria-label': label,
						...(isEmpty(doc) && { 'data-placeholder': placeholder })
					})
				}));
			})
			// Before the links are put together, which takes the lines that name them away
			.use($remark('keepSentences', () => keepSentences))
			.use(commonmark)
			.use(codeBlocks)
			.use(gfm)
			.use(history)
			.use(clipboard)
			.use([$prose(() => tickBoxes), $prose(() => watch)])
			.create();
		return new RichText(editor, markdown);
	}

	#write(doc: Node) {
		const written = this.editor.action((ctx) => ctx.get(serializerCtx)(doc));
		return withPlainGaps(written).replace(/\n+$/, '');
	}

	get view() {
		return this.editor.action((ctx) => ctx.get(editorViewCtx));
	}

	/** As long as nobody has changed it, the text comes back to the letter. */
	read(): string {
		const { doc } = this.view.state;
		const put = this.#put;
		if (doc === put.doc) return put.markdown;
		const written = this.#write(doc);
		put.written ??= this.#write(put.doc);
		return written === put.written ? put.markdown : written;
	}

	put(markdown: string) {
		this.editor.action(replaceAll(markdown));
		this.#put = { markdown, doc: this.view.state.doc };
	}

	allow(editing: boolean) {
		this.view.setProps({ editable: () => editing });
	}

	close = () => this.editor.destroy();
}

const isEmpty = ({ childCount, firstChild }: EditorState['doc']) =>
	childCount === 1 && firstChild!.type.name === 'paragraph' && !firstChild!.content.size;
