import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';
import { parseTime, plainDate } from '#lib/time.ts';
import {
	ALL_MEETINGS,
	TEAM_MEETINGS,
	type FolderType,
	type MeetingFolderRecord,
	type MeetingListItem
} from './folder.ts';

const fetchFolders = async (folder_type: FolderType, team_id?: string | null) =>
	listIn<MeetingFolderRecord>(
		await apiClient.get(`/api/v1/meetings/folders${query({ folder_type, team_id })}`, {
			failure: ({ status }) => `Unable to load ${folder_type} folders (${status}).`
		})
	);

/** The private folders, and those of one team or of all. */
export async function fetchFolderCollections(teamId: string | null) {
	const answers = await Promise.allSettled([fetchFolders('private'), fetchFolders('team', teamId)]);
	const failure = answers.findLast((answer) => answer.status === 'rejected');
	if (failure) throw failure.reason;
	const [own, team] = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : []));
	return { private: own!, team: team! };
}

function listItemOf({ id, name, date, description, href, status }: Meeting): MeetingListItem {
	const day = parseTime(date);
	return {
		name: name ?? '',
		date: day ? plainDate(day) : '',
		description: description ?? '',
		href: href || path`/meeting/${id}`,
		status: status || 'completed'
	};
}

/** Never fails: a folder whose meetings can't be had looks empty. */
export async function fetchFolderMeetings(
	folderId: number,
	teamId: string | null
): Promise<MeetingListItem[]> {
	const isReal = folderId !== ALL_MEETINGS && folderId !== TEAM_MEETINGS;
	const scope = {
		folder_id: isReal ? folderId : undefined,
		team_id: folderId === TEAM_MEETINGS ? teamId : undefined
	};
	try {
		const answer = await apiClient.get(`/api/v1/meetings/${query(scope)}`);
		return listIn<Meeting>(answer).map(listItemOf);
	} catch (error) {
		console.error(`Error fetching meetings${isReal ? ` for folder ${folderId}` : ''}:`, error);
		return [];
	}
}
