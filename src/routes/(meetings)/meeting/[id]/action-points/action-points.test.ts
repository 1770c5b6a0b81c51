import { expect, test, vi } from 'vitest';
import { ActionPointDialog } from './action-point-dialog.svelte.ts';
import { readActionPoints } from './requests.ts';

test('action points are read under any of their names', () => {
	const { points, provenance } = readActionPoints({
		action_items: [
			{ action_id: 0, title: ' ', description: 'Call', role: 'Bo', state: 'completed' },
			{ action: 'Write' },
			{ id: 4, title: 'Send', task_id: 9 }
		],
		model_used: 'm'
	});
	expect(points).toMatchObject([
		{ id: 0, title: 'Call', description: 'Call', assignee: 'Bo', status: 'completed' },
		{ title: 'Action Point 2', description: 'Write', assignee: 'Unassigned', status: 'pending' },
		{ id: 4, title: 'Send', task_id: 9 }
	]);
	expect(provenance?.model).toBe('m');
	expect(readActionPoints({ other: [] })).toEqual({ points: [], provenance: null });
});

function open() {
	const requests = {
		createActionPoint: vi.fn(async () => ({})),
		changeActionPoint: vi.fn(async () => ({}))
	};
	const reload = vi.fn(async () => {});
	return { dialog: new ActionPointDialog('5', reload, requests), requests, reload };
}

test('a sentence becomes an action point', async () => {
	const { dialog, requests, reload } = open();
	dialog.create({ text: 'Without a number' });
	expect(dialog.source).toBeUndefined();
	dialog.create({ segment_id: 0, text: 'I send the offer' });
	dialog.description = '  ';
	await dialog.save();
	expect(dialog.saving.error).toBe('Action point description is required.');
	dialog.description = ' Send the offer ';
	requests.createActionPoint.mockRejectedValueOnce(new Error());
	await dialog.save();
	expect(dialog.saving.error).toBe('Failed to create action point. Please try again.');
	await Promise.all([dialog.save(), dialog.save()]);
	expect(requests.createActionPoint).toHaveBeenCalledTimes(2);
	expect(requests.createActionPoint).toHaveBeenLastCalledWith('5', {
		segment_id: 0,
		description: 'Send the offer',
		state: 'pending'
	});
	expect(reload).toHaveBeenCalledOnce();
	expect(dialog.source).toBeUndefined();
});

test('an edit keeps the state and can take the assignee away', async () => {
	const { dialog, requests } = open();
	const point = { id: 4, title: 'Send', description: '', status: 'blocked', task_id: null };
	dialog.edit({ ...point, assignee: 'Bo' });
	expect([dialog.description, dialog.assignee]).toEqual(['Send', 'Bo']);
	dialog.assignee = '';
	await dialog.save();
	expect(requests.changeActionPoint).toHaveBeenCalledWith('5', 4, {
		description: 'Send',
		role: '',
		state: 'blocked'
	});
	dialog.edit({ ...point, assignee: 'Unassigned' });
	expect(dialog.assignee).toBe('');
});
