import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../auth/auth-state.svelte.ts';
import { json, tokenFor } from '../testing.ts';
import {
	assignTask,
	changeTaskTeam,
	completeTask,
	deleteTask,
	resolveTaskDeletionRequest,
	toggleTaskCompleted,
	toggleTaskFlagged,
	updateTaskPriority
} from './requests.ts';

const request = vi.fn<typeof fetch>();

beforeEach(() => {
	vi.stubGlobal('fetch', request);
	request.mockReset();
	authStore.signIn({ access_token: tokenFor('anna') });
});

test.each<[string, string, string | undefined, () => Promise<unknown>]>([
	['DELETE', '/api/v1/tasks/7', undefined, () => deleteTask(7)],
	['PATCH', '/api/v1/tasks/7/toggle-completed', undefined, () => toggleTaskCompleted(7)],
	['PUT', '/api/v1/tasks/7/toggle-flag', undefined, () => toggleTaskFlagged(7)],
	[
		'POST',
		'/api/v1/tasks/7/deletion-request/resolve?approve=false',
		undefined,
		() => resolveTaskDeletionRequest(7, false)
	],
	[
		'PUT',
		'/api/v1/tasks/7',
		'{"priority":"low","priority_set_by_user":true}',
		() => updateTaskPriority(7, 'low')
	],
	['PUT', '/api/v1/tasks/7', '{"assigned_to_user_id":null}', () => assignTask(7, null)],
	['PUT', '/api/v1/tasks/7', '{"assigned_to_user_id":2,"team_id":3}', () => assignTask(7, 2, 3)],
	['PUT', '/api/v1/tasks/7', '{"team_id":null}', () => changeTaskTeam(7, null)]
])('%s %s sends %s', async (method, address, body, ask) => {
	request.mockResolvedValue(json({}));
	await ask();
	const [sentTo, options] = request.mock.lastCall!;
	expect([options?.method, sentTo, options?.body]).toEqual([method, address, body]);
});

test.each<[number, string, string, () => Promise<unknown>]>([
	[404, '{}', 'Task not found', () => deleteTask(7)],
	[500, 'Oh', 'Failed to delete task: 500 - Oh', () => deleteTask(7)],
	[500, 'Oh', 'Failed to toggle task completion: 500 - Oh', () => toggleTaskCompleted(7)],
	[404, 'Oh', 'Failed to toggle task flag: 404', () => toggleTaskFlagged(7)],
	[500, 'Oh', 'Failed to update task priority: 500 - Oh', () => updateTaskPriority(7, 'low')],
	[409, 'Oh', 'Failed to resolve deletion request: 409', () => resolveTaskDeletionRequest(7, true)],
	[409, '{"detail":"Not in the team"}', 'Not in the team', () => assignTask(7, 2)],
	[500, 'Oh', 'Failed to assign task: 500', () => assignTask(7, 2)],
	[500, 'Oh', "Failed to change the task's team: 500", () => changeTaskTeam(7, 3)]
])('a refusal with %d %j says "%s"', async (status, text, message, ask) => {
	request.mockImplementation(async () => new Response(text, { status }));
	await expect(ask()).rejects.toHaveProperty('message', message);
});

test.each([
	['open before', [true], 'completed'],
	['completed by somebody else meanwhile', [false, true], 'completed'],
	['a backend that opens it each time', [false, false], 'refused']
])('completing a task that was %s', async (_name, answers, outcome) => {
	const left = [...answers];
	const toggle = async () => ({ completed: left.shift() }) as never;
	const work = completeTask(7, toggle).then(
		() => 'completed',
		() => 'refused'
	);
	expect([await work, left]).toEqual([outcome, []]);
});
