/*
 * Keeps each person's recipes and offers them over HTTP for listing, adding, reading, changing and
 * deleting. Input is checked by one of two schemas built from the same fields, and the functions
 * that add, change and remove are exported so that approved proposals take the same path as
 * requests. Rows hold a slug and a version that the server sets. Whether a review is due isn't
 * stored but worked out for each answer.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { Recipe, RecipeInput } from '../../src/routes/(insights)/recipes/recipe.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { dateOf, dayCounter } from '../days.ts';
import { bodyOf, filled, ownRow } from '../request.ts';
import { people, Table, type Person } from '../world.ts';

export type RecipeRow = Omit<Recipe, 'review_due'> & { user_id: number };

const table = new Table<RecipeRow>('recipes');

export const recipesOf = (person: Person) =>
	table.list((recipe) => recipe.user_id === person.id).reverse();

/** Some letters have no plain one inside that could be set free */
const spelled: Record<string, string> = { ø: 'o', æ: 'ae', ß: 'ss', ł: 'l', đ: 'd' };

/**
 * Makes a name that is unique among the person's recipes: “Møter på fredag” gives
 * “moter-pa-fredag”, then “moter-pa-fredag-2”. It has to run before the row is added, or the
 * recipe would collide with itself. A title without letters or digits becomes “recipe”.
 */
function slugFor(person: Person, title: string): string {
	// Lower case comes first, because the table of spelled letters has only small ones. NFKD then
	// splits å into a and its ring, and the ring is dropped as a mark.
	const plain = title
		.toLowerCase()
		.replace(/[øæßłđ]/g, (letter) => spelled[letter]!)
		.normalize('NFKD')
		.replace(/\p{M}/gu, '');
	const slug = plain.match(/[\p{L}\p{N}]+/gu)?.join('-') ?? 'recipe';
	const taken = new Set(recipesOf(person).map((recipe) => recipe.slug));
	for (let number = 1; ; number++) {
		const free = number === 1 ? slug : `${slug}-${number}`;
		if (!taken.has(free)) return free;
	}
}

/**
 * The body is only checked for being blank and is kept as typed, with its spaces.
 */
const fields = {
	title: filled('A recipe needs a title'),
	summary: v.pipe(
		filled('A recipe needs a summary'),
		v.maxLength(300, 'A summary has at most 300 characters')
	),
	body: v.pipe(
		v.string('A recipe needs a body'),
		v.check((text) => !!text.trim(), 'A recipe needs a body')
	),
	kind: v.picklist(['policy', 'procedure'], 'A recipe is a policy or a procedure'),
	triggers: v.array(v.string()),
	review_by: v.nullable(v.pipe(v.string(), v.isoDate('The review date is a day'))),
	is_active: v.boolean()
};

/**
 * Title, summary and body must be sent; the rest have defaults.
 */
export const newRecipe = v.object({
	...fields,
	kind: v.optional(fields.kind, 'policy'),
	triggers: v.optional(fields.triggers, []),
	review_by: v.optional(fields.review_by, null),
	is_active: v.optional(fields.is_active, true)
});
/**
 * Built from the fields without defaults, so what isn't sent stays as it was.
 */
export const recipeChanges = v.partial(v.object(fields));

export const addRecipe = (person: Person, input: RecipeInput) =>
	table.add({ ...input, slug: slugFor(person, input.title), version: 1, user_id: person.id });

/**
 * Changes the row in place. The slug stays even when the title changes, so proposals that name the
 * recipe still find it.
 */
export function changeRecipe(recipe: RecipeRow, changes: Partial<RecipeInput>) {
	const before = JSON.stringify(recipe);
	Object.assign(recipe, changes);
	// Who sends a change again hasn't heard the first answer
	if (JSON.stringify(recipe) !== before) recipe.version++;
}

export const removeRecipe = ({ id }: RecipeRow) => table.remove(id);

function recipeRecord({ user_id, ...recipe }: RecipeRow): Recipe {
	const today = dateOf(dayCounter(people.get(user_id)!)(Date.now()));
	// Dates written as year, month and day sort as text in order of time. A review is due from the
	// day itself, by the person's own calendar.
	return { ...recipe, review_due: recipe.review_by !== null && recipe.review_by <= today };
}

export const recipes = new Hono<Signed>();

recipes.get('/api/v1/recipes', signedIn, (c) => {
	const all = c.req.query('include_inactive') === 'true';
	const found = recipesOf(c.get('person')).filter((recipe) => all || recipe.is_active);
	return c.json({ recipes: found.map(recipeRecord) });
});

recipes.post('/api/v1/recipes', signedIn, async (c) => {
	const input = await bodyOf(c, newRecipe);
	return c.json(recipeRecord(addRecipe(c.get('person'), input)), 201);
});

const ownRecipe = (person: Person, id: string) => ownRow(table, id, person, 'recipe');

recipes.get('/api/v1/recipes/:id', signedIn, (c) =>
	c.json(recipeRecord(ownRecipe(c.get('person'), c.req.param('id'))))
);

recipes.patch('/api/v1/recipes/:id', signedIn, async (c) => {
	// Looked up before the body is read, so somebody else's recipe is refused whatever was sent.
	const recipe = ownRecipe(c.get('person'), c.req.param('id'));
	changeRecipe(recipe, await bodyOf(c, recipeChanges));
	return c.json(recipeRecord(recipe));
});

recipes.delete('/api/v1/recipes/:id', signedIn, (c) => {
	removeRecipe(ownRecipe(c.get('person'), c.req.param('id')));
	return c.body(null, 204);
});
