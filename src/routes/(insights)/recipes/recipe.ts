/** A rule of the user's own, which agents read before they act. */
export type Recipe = {
	id: number;
	/** Names it to agents */
	slug: string;
	title: string;
	/** All that an agent sees before it opens the recipe */
	summary: string;
	/** Markdown */
	body: string;
	/** A policy always holds; a procedure is followed on demand */
	kind: 'policy' | 'procedure';
	/** Words that bring an agent here */
	triggers: string[];
	review_by: string | null;
	review_due: boolean;
	is_active: boolean;
	version: number;
};

export type RecipeInput = Pick<
	Recipe,
	'title' | 'summary' | 'body' | 'kind' | 'triggers' | 'review_by' | 'is_active'
>;

export const formatTriggers = (triggers?: string[] | null) => (triggers ?? []).join(', ');

export const parseTriggers = (text: string): string[] => [
	...new Set(
		text
			.split(/[,\r\n]/)
			.map((trigger) => trigger.trim().toLowerCase())
			.filter(Boolean)
	)
];

export function matchesQuery(recipe: Recipe, query: string): boolean {
	const wanted = query.trim().toLowerCase();
	const { title, summary, slug, triggers } = recipe;
	return [title?.toLowerCase(), summary?.toLowerCase(), slug, ...(triggers ?? [])].some((text) =>
		text?.includes(wanted)
	);
}
