import type { AgentTransaction } from '#lib/agents/transactions.ts';
import { apiClient, type RequestOptions } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path } from '#lib/api/path.ts';
import { detailOf } from '#lib/api/refusal.ts';
import type { Recipe, RecipeInput } from './recipe.ts';

/** The backend's own words, unless it has broken down. */
export const recipeRequestError = (otherwise: string): RequestOptions => ({
	failure: ({ status }, { body }) => (status < 500 && detailOf(body)) || otherwise
});

export const listRecipes = async (): Promise<Recipe[]> =>
	listIn(
		await apiClient.get(
			'/api/v1/recipes?include_inactive=true',
			recipeRequestError('Could not load recipes.')
		),
		'recipes'
	);

export const getRecipe = (id: number) =>
	apiClient.get<Recipe>(
		path`/api/v1/recipes/${id}`,
		recipeRequestError('Could not load that recipe.')
	);

export const createRecipe = (input: RecipeInput) =>
	apiClient.post<Partial<Recipe>>(
		'/api/v1/recipes',
		input,
		recipeRequestError('Could not create the recipe.')
	);

export const updateRecipe = (id: number, changes: Partial<RecipeInput>) =>
	apiClient.patch<Partial<Recipe>>(
		path`/api/v1/recipes/${id}`,
		changes,
		recipeRequestError('Could not save the recipe.')
	);

export const deleteRecipe = (id: number) =>
	apiClient.delete(path`/api/v1/recipes/${id}`, recipeRequestError('Could not delete the recipe.'));

export const listPendingTransactions = async (): Promise<AgentTransaction[]> =>
	listIn(
		await apiClient.get(
			'/api/v1/connections/transactions/pending',
			recipeRequestError('Could not load pending approvals.')
		),
		'transactions'
	);
