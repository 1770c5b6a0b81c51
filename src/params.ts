import { defineParams } from '@sveltejs/kit/params';

export const params = defineParams({
	/** The address "/meeting/[]", which "/meeting/[id]" would take otherwise */
	brackets: (text) => (text === '[]' ? text : undefined)
});
