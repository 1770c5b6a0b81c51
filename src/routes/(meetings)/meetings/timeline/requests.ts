import { apiClient } from '#lib/api/json.ts';
import { path, query } from '#lib/api/path.ts';
import { listedMeetings, type ListedMeeting } from '#lib/meetings/library/listed-meetings.ts';
import type { TimelinePage } from '#lib/meetings/timeline-cache.ts';
import type { TimelineQuestion } from './filters.ts';

export type TimelineMeeting = ListedMeeting;

const PAGE = 20;

/** The meetings after a cursor, or the newest. */
export async function fetchTimelinePage(
	{ tags, ...question }: TimelineQuestion,
	cursor?: string | null,
	signal?: AbortSignal
): Promise<TimelinePage<TimelineMeeting>> {
	const page = await apiClient.get<TimelinePage<unknown>>(
		`/api/v1/meetings/timeline${query({ limit: PAGE, cursor, tags, ...question })}`,
		{ signal }
	);
	return { ...page, meetings: listedMeetings(page.meetings) };
}

/** The person may leave for the meeting at the same moment. */
export const markMeetingRead = (id: number) =>
	apiClient.patch(path`/api/v1/meetings/${id}/mark-read`, null, { keepalive: true });
