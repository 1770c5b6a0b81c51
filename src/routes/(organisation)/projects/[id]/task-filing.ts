import { logged } from '#lib/api/failures.ts';
import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path } from '#lib/api/path.ts';
import { makeOnce } from '#lib/organisation/make-once.ts';
import { createTask, type NewTask } from '#lib/tasks/requests.ts';
import type { Task } from '#lib/tasks/task.ts';
import { parseTime } from '#lib/time.ts';

/** An older task of the same name is another one. */
const RECENTLY_MS = 3600_000;
const isRecent = ({ created_at }: Task) =>
	Date.now() - (parseTime(created_at)?.getTime() ?? 0) < RECENTLY_MS;

export type TaskInput = Required<Pick<NewTask, 'title' | 'description' | 'priority'>>;

/** Answers how a new task is filed under a project. */
export function taskFiling(project_id: number): (input: TaskInput) => Promise<Task> {
	const create = makeOnce(
		`task_${project_id}`,
		(input: TaskInput) => createTask({ ...input, project_id }),
		async ({ title, description }) => {
			const tasks = await apiClient.get(path`/api/v1/projects/${project_id}/tasks`);
			return listIn<Task>(tasks).find(
				(task) =>
					task.title === title && (task.description || null) === description && isRecent(task)
			);
		}
	);
	return (input) => logged('creating task', create(input));
}
