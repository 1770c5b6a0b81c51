import { unlessMissing } from '../api/refusal.ts';
import { apiClient } from '../api/json.ts';
import { path } from '../api/path.ts';
import type { ActionPoint } from './action-point.ts';
import { firstPresent, firstText, toRecord } from './loose-record.ts';
import { artifactProvenance, informative, type AiProvenance } from './provenance.ts';

type PointId = NonNullable<ActionPoint['id']>;

function actionPointOf(item: unknown, position: number): ActionPoint {
	const raw = toRecord(item);
	return {
		id: firstPresent(raw.id, raw.action_item_id, raw.action_id) as ActionPoint['id'],
		title: firstText(raw.title, raw.description) ?? `Action Point ${position + 1}`,
		description: firstText(raw.description, raw.action) ?? '',
		assignee: firstText(raw.assignee, raw.assigned_to, raw.role) ?? 'Unassigned',
		status: firstText(raw.status, raw.state) ?? 'pending',
		due_date: raw.due_date as ActionPoint['due_date'],
		timestamp_s: raw.timestamp_s as ActionPoint['timestamp_s'],
		segment_id: raw.segment_id as ActionPoint['segment_id'],
		task_id: (raw.task_id ?? null) as ActionPoint['task_id']
	};
}

export type ActionPoints = { points: ActionPoint[]; provenance: AiProvenance | null };

export function readActionPoints(answer: unknown): ActionPoints {
	const { items, action_items, actions } = toRecord(answer);
	const list = [answer, items, action_items, actions].find(Array.isArray) ?? [];
	return {
		points: list.map(actionPointOf),
		provenance: informative(artifactProvenance(answer, 'action_points'))
	};
}

export const fetchActionPoints = async (meetingId: number | string) =>
	readActionPoints(await apiClient.get(path`/api/v1/meetings/${meetingId}/action-items`));

export type NewActionPoint = {
	segment_id: NonNullable<ActionPoint['segment_id']>;
	description: string;
	/** Who should do it */
	role?: string;
	state: ActionPoint['status'];
};

/** A line for each. */
export const actionPointsText = (points: ActionPoint[]) =>
	points.map(({ title, assignee }) => `${title} (${assignee})`).join('\n');

export const createActionPoint = (meetingId: string, point: NewActionPoint) =>
	apiClient.post(path`/api/v1/meetings/${meetingId}/action-items/manual`, point, {
		failure: 'Failed to create action point. Please try again.'
	});

export const changeActionPoint = (
	meetingId: string,
	id: PointId,
	change: { description: string; role: string; state: ActionPoint['status'] }
) =>
	apiClient.patch(path`/api/v1/meetings/${meetingId}/action-items/${id}`, change, {
		failure: 'Could not update the action point. Please try again.'
	});

export const deleteActionPoint = (meetingId: string, id: PointId) =>
	unlessMissing(apiClient.delete(path`/api/v1/meetings/${meetingId}/action-items/${id}`));

export const createTaskFrom = (meetingId: string, id: PointId) =>
	apiClient.post<{ status?: 'exists' | (string & {}) }>(
		path`/api/v1/meetings/${meetingId}/action-items/${id}/task`
	);
