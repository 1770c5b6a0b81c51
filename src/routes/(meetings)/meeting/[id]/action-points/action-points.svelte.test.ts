import { expect, onTestFinished, test, vi } from 'vitest';
import { ConnectionError } from '#lib/api/refusal.ts';
import { ActionPointDialog } from './action-point-dialog.svelte.ts';
import { readActionPoints } from '#lib/meetings/action-point-requests.ts';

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
		changeActionPoint: vi.fn(async () => ({})),
		fetchActionPoints: vi.fn(async () => readActionPoints([]))
	};
	const reload = vi.fn(async () => {});
	let dialog!: ActionPointDialog;
	onTestFinished($effect.root(() => void (dialog = new ActionPointDialog('5', reload, requests))));
	return { dialog, form: dialog.form, requests, reload };
}

test('a sentence becomes an action point', async () => {
	const { dialog, form, requests, reload } = open();
	dialog.create({ text: 'Without a number' });
	expect(form.open).toBe(false);
	dialog.create({ segment_id: 0, text: 'I send the offer' });
	form.fields.description = '  ';
	await dialog.save();
	expect(form.saving.error).toBe('Action point description is required.');
	form.fields.description = ' Send the offer ';
	requests.createActionPoint.mockRejectedValueOnce(new Error('Refused'));
	await dialog.save();
	expect([form.saving.error, form.fields.description]).toEqual(['Refused', ' Send the offer ']);
	await Promise.all([dialog.save(), dialog.save()]);
	expect(requests.createActionPoint).toHaveBeenCalledTimes(2);
	expect(requests.createActionPoint).toHaveBeenLastCalledWith('5', {
		segment_id: 0,
		description: 'Send the offer',
		state: 'pending'
	});
	expect(reload).toHaveBeenCalledOnce();
	expect(form.open).toBe(false);
});

test('an edit keeps the state and can take the assignee away', async () => {
	const { dialog, form, requests } = open();
	const point = { id: 4, title: 'Send', description: '', status: 'blocked', task_id: null };
	dialog.edit({ ...point, assignee: 'Bo' });
	expect(form.fields).toMatchObject({ description: 'Send', assignee: 'Bo' });
	form.fields.assignee = '';
	await dialog.save();
	expect(requests.changeActionPoint).toHaveBeenCalledWith('5', 4, {
		description: 'Send',
		role: '',
		state: 'blocked'
	});
	dialog.edit({ ...point, assignee: 'Unassigned' });
	expect(form.fields.assignee).toBe('');
});

test('a point whose answer got lost isn’t made again', async () => {
	const { dialog, form, requests } = open();
	dialog.create({ segment_id: 3, text: 'I send the offer' });
	form.fields.description = 'Send the offer';
	requests.createActionPoint.mockRejectedValueOnce(new ConnectionError());
	await dialog.save();
	expect(form.open).toBe(true);
	const made = { id: 9, segment_id: 3, description: 'Send the offer' };
	requests.fetchActionPoints.mockResolvedValueOnce(readActionPoints([made]));
	await dialog.save();
	expect(form.open).toBe(false);
	expect(requests.createActionPoint).toHaveBeenCalledOnce();
});
