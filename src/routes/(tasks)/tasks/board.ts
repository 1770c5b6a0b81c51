import type { Sharing } from './sharing.svelte.ts';
import type { TaskActions } from './task-actions.svelte.ts';
import type { TaskList } from './task-list.svelte.ts';
import type { TaskSelection } from './task-selection.svelte.ts';

/** What every row of the page works with. */
export type Board = {
	list: TaskList;
	selection: TaskSelection;
	actions: TaskActions;
	sharing: Sharing;
};
