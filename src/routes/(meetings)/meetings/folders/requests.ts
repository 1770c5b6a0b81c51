import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import { listedMeetings, type ListedMeeting } from '#lib/meetings/library/listed-meetings.ts';
import { parseTime, plainDate } from '#lib/time.ts';
import {
	ALL_MEETINGS,
	TEAM_MEETINGS,
	type FolderType,
	type MeetingFolderRecord,
	type MeetingListItem
} from './folder.ts';

/** For the team folders, those of one team or of all */
export const fetchFolders = async (folder_type: FolderType, team_id?: string | null) =>
	listIn<MeetingFolderRecord>(
		await apiClient.get(`/api/v1/meetings/folders${query({ folder_type, team_id })}`, {
			failure: ({ status }) => `Unable to load ${folder_type} folders (${status}).`
		})
	);

function listItemOf({ id, name, date, description, href, status }: ListedMeeting): MeetingListItem {
	const day = parseTime(date);
	return {
		name: name ?? '',
		date: day ? plainDate(day) : '',
		description: description ?? '',
		href: href || path`/meeting/${id}`,
		status: status || 'completed'
	};
}

export async function fetchFolderMeetings(
	folderId: number,
	teamId: string | null
): Promise<MeetingListItem[]> {
	const isReal = folderId !== ALL_MEETINGS && folderId !== TEAM_MEETINGS;
	const scope = {
		folder_id: isReal ? folderId : undefined,
		team_id: folderId === TEAM_MEETINGS ? teamId : undefined
	};
	return listedMeetings(await apiClient.get(`/api/v1/meetings/${query(scope)}`)).map(listItemOf);
}
