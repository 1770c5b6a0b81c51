/*
 * Makes tasks searchable by registering a function that turns those tasksFor finds for a person
 * into entries, worked out anew whenever it is called.
 */
import { searchable } from '../search.ts';
import { tasksFor } from './tasks.ts';

// The prefix keeps a task's id apart from other kinds of results. Empty texts are filtered out
// before joining, so no separator stands alone.
searchable((person) =>
	tasksFor(person).map((task) => ({
		id: `task_${task.id}`,
		type: 'task',
		title: task.title,
		content: [task.description, task.user_notes].filter(Boolean).join(' · '),
		metadata: {
			completed: task.completed,
			priority: task.priority,
			flagged: task.flagged,
			source_atom_id: task.source_trace?.atom_id ?? null,
			created_at: task.created_at
		}
	}))
);
