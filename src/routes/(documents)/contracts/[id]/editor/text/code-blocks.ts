import { codeBlockSchema } from '@milkdown/kit/preset/commonmark';

/** All that stands behind the backticks belongs to the text, not just its first word. */
export const codeBlocks = codeBlockSchema.extendSchema((usual) => (ctx) => {
	const schema = usual(ctx);
	return {
		...schema,
		parseMarkdown: {
			...schema.parseMarkdown,
			runner: (state, node, type) => {
				const language = [node.lang, node.meta].filter(Boolean).join(' ');
				schema.parseMarkdown.runner(state, { ...node, lang: language }, type);
			}
		},
		toMarkdown: {
			...schema.toMarkdown,
			runner: (state, node) => {
				const [lang = '', ...meta] = (node.attrs.language as string).split(' ');
				state.addNode('code', undefined, node.textContent, { lang, meta: meta.join(' ') });
			}
		}
	};
});
