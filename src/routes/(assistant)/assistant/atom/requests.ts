import { apiClient, statusNumber, thinking } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import type { AtomTimeline } from '#lib/assistant/atom-timeline.ts';
import type { BranchMessage, BranchMessageAnswer } from '#lib/assistant/branch-talk.ts';
import {
	allowDirections,
	commitAtom,
	findDirections,
	listBranches
} from '#lib/capture/atoms/atom-requests.ts';
import type { Atom, AtomBranch } from '#lib/capture/atoms/atom.ts';

export { allowDirections, findDirections, listBranches };

export const getAtom = (id: string) => apiClient.get<Atom>(path`/api/v1/atoms/${id}`, statusNumber);

export const getTimeline = async (id: string) =>
	(await apiClient.get<AtomTimeline>(path`/api/v1/atoms/${id}/timeline`, statusNumber)).events ??
	[];

export const pauseAtom = (id: string, until: string, reason: string) =>
	apiClient.post(path`/api/v1/atoms/${id}/pause`, { until, reason }, statusNumber);

export const unpauseAtom = (id: string) =>
	apiClient.post(path`/api/v1/atoms/${id}/unpause`, null, statusNumber);

export const archiveAtom = (id: string, note: string) =>
	commitAtom(id, { kind: 'archive', label: 'Archive', score: 1, args: note ? { note } : {} });

export const listBranchMessages = (id: string) =>
	apiClient.get<BranchMessage[]>(path`/api/v1/branches/${id}/messages`, statusNumber);

export const sendBranchMessage = (id: string, content: string, signal: AbortSignal) =>
	apiClient.post<BranchMessageAnswer>(
		path`/api/v1/branches/${id}/message`,
		{ content },
		{ ...statusNumber, ...thinking, signal }
	);

export const cancelBranch = (id: string) =>
	apiClient.post<AtomBranch>(path`/api/v1/branches/${id}/cancel`, null, statusNumber);
