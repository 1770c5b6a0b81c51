export type FolderType = 'private' | 'team';

/** What a card shows of a meeting. */
export type MeetingListItem = {
	name: string;
	date: string;
	description: string;
	href: string;
	status: string;
};

/** One folder as the backend lists it, flat or with its subfolders. */
export type MeetingFolderRecord = {
	id: number;
	name: string;
	folder_type: FolderType;
	parent_id?: number | null;
	user_id?: number | null;
	team_id?: number | null;
	created_at: string;
	updated_at: string;
	children?: MeetingFolderRecord[] | null;
	/** Shown above the meetings */
	content?: string | null;
};

export type MeetingFolder = Omit<MeetingFolderRecord, 'children'> & {
	children: MeetingFolder[];
};

/** Stand in for folders that nobody has made yet, so that the meetings can be found. */
export const ALL_MEETINGS = -1;
export const TEAM_MEETINGS = -2;

const withParts = (folder: MeetingFolderRecord): MeetingFolder => ({
	...folder,
	children: (folder.children ?? []).map(withParts)
});

/** The folders as a tree. One that the backend has built stays as it is. */
export function organizeFolders(records: MeetingFolderRecord[]): MeetingFolder[] {
	const folders = records.map(withParts);
	if (folders.some(({ children }) => children.length)) return folders;
	const byId = new Map(folders.map((folder) => [folder.id, folder]));
	const top: MeetingFolder[] = [];
	for (const folder of folders.toSorted((a, b) => a.id - b.id))
		(byId.get(folder.parent_id ?? NaN)?.children ?? top).push(folder);
	return top;
}

/** A folder and all that lies in it, at every depth. */
export const withSubfolders = (folder: MeetingFolder): MeetingFolder[] => [
	folder,
	...folder.children.flatMap(withSubfolders)
];

/** `text` in name or description, whatever its case. */
export function filterFolderMeetings(
	meetings: MeetingListItem[],
	text: string,
	status: string
): MeetingListItem[] {
	const wanted = text.toLowerCase();
	return meetings.filter(
		(meeting) =>
			(!status || meeting.status === status) &&
			[meeting.name, meeting.description].some((words) => words.toLowerCase().includes(wanted))
	);
}
