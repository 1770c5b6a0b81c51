import { apiClient } from '../../api/json.ts';
import { path } from '../../api/path.ts';
import { actionPointsText, fetchActionPoints } from '../action-point-requests.ts';
import { analysisCardsIn } from '../analysis-card.ts';
import { artifactText } from '../artifact-text.ts';
import { getMeeting } from '../meeting-requests.ts';
import type { ExportChoice, ExportContent } from './export-sections.ts';

/** For lists, which know little more than a meeting's name. */
export async function readContent(
	id: number | string,
	chosen: ExportChoice
): Promise<ExportContent> {
	const [meeting, found, notes] = await Promise.all([
		chosen.summary ? getMeeting(id) : undefined,
		chosen.actionPoints ? fetchActionPoints(id) : undefined,
		chosen.notes ? apiClient.get(path`/api/v1/meetings/${id}/notes`) : undefined
	]);
	return {
		summary: artifactText(meeting?.summary, 'summary'),
		actionPoints: actionPointsText(found?.points ?? []),
		notes: analysisCardsIn(notes)
	};
}
