import { apiClient } from '#lib/api/json.ts';
import { path, query } from '#lib/api/path.ts';
import type { TimelinePage } from '#lib/meetings/timeline-cache.ts';
import type { TimelineQuestion } from './filters.ts';

export type TimelineMeeting = {
	id: number;
	name?: string | null;
	date?: string | null;
	description?: string | null;
	href: string;
	status?: string | null;
	is_unread?: boolean;
	/** Values by type */
	tags?: Record<string, string[]> | null;
	duration_seconds?: number | null;
};

const PAGE = 20;

/** The meetings after a cursor, or the newest. */
export const fetchTimelinePage = (
	{ tags, ...question }: TimelineQuestion,
	cursor?: string | null,
	signal?: AbortSignal
) =>
	apiClient.get<TimelinePage<TimelineMeeting>>(
		`/api/v1/meetings/timeline${query({ limit: PAGE, cursor, tags, ...question })}`,
		{ signal }
	);

/** The person may leave for the meeting at the same moment. */
export const markMeetingRead = (id: number) =>
	apiClient.patch(path`/api/v1/meetings/${id}/mark-read`, null, { keepalive: true });
