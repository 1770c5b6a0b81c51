/*
 * Keeps the folders that meetings are filed in, either private to one person or shared by a team.
 * A place, meaning the parent together with the owner, says where a folder belongs, and folders
 * are found or made by place and name. Whether somebody sees a folder is decided in one function,
 * which both the list and the lookup for a single meeting use.
 */
import { Hono } from 'hono';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { isMember, teamTable } from '../organisation/teams.ts';
import { people, Table, type Person } from '../world.ts';
import type { MeetingRow } from './meetings.ts';

export type FolderRow = {
	id: number;
	name: string;
	folder_type: 'private' | 'team';
	/**
	 * Null for a folder at the top.
	 */
	parent_id: number | null;
	/**
	 * Null in a team's folder, just as team_id is null in a private one.
	 */
	user_id: number | null;
	team_id: number | null;
	created_at: string;
	updated_at: string;
};

export const folderTable = new Table<FolderRow>('meeting_folders');

type Place = Pick<FolderRow, 'parent_id' | 'user_id' | 'team_id'>;

/** The folder of that name; no two in one place are called the same. */
export function folderIn(place: Place, name: string): FolderRow {
	const { parent_id, user_id, team_id } = place;
	// Capitals make no difference: asking for "clients" finds "Clients", which keeps its first
	// spelling.
	const [known] = folderTable.list(
		(folder) =>
			folder.parent_id === parent_id &&
			folder.user_id === user_id &&
			folder.team_id === team_id &&
			folder.name.toLowerCase() === name.toLowerCase()
	);
	const now = new Date().toISOString();
	// Derived from team_id, so the type cannot contradict the owner.
	const folder_type = team_id === null ? 'private' : 'team';
	return (
		known ?? folderTable.add({ ...place, name, folder_type, created_at: now, updated_at: now })
	);
}

/**
 * The owner is taken over from the outer folder, so whoever sees that one sees the inner one too.
 */
export const inFolder = ({ id, user_id, team_id }: FolderRow) => ({
	parent_id: id,
	user_id,
	team_id
});

export const privatePlace = ({ id }: { id: number }): Place => ({
	parent_id: null,
	user_id: id,
	team_id: null
});
export const teamPlace = ({ id }: { id: number }): Place => ({
	parent_id: null,
	user_id: null,
	team_id: id
});

const seesFolder = (person: Person, { user_id, team_id }: FolderRow) =>
	team_id === null ? user_id === person.id : isMember(person, teamTable.get(team_id));

/** Where somebody finds a meeting; others may have it elsewhere, or nowhere. */
export function folderFor(person: Person, { folder_id }: MeetingRow): FolderRow | undefined {
	const folder = folderTable.get(folder_id ?? 0);
	return folder && seesFolder(person, folder) ? folder : undefined;
}

/** Puts a meeting among the new ones of its team, or of its owner. */
export function fileAway(meeting: MeetingRow) {
	const owner = people.get(meeting.user_id)!;
	const team = teamTable.get(meeting.team_id ?? 0);
	// The folder is made when the first meeting needs it. A team that is no longer found counts as
	// none, and the meeting goes to its owner.
	meeting.folder_id = folderIn(team ? teamPlace(team) : privatePlace(owner), 'New recordings').id;
}

export const folders = new Hono<Signed>();

folders.get('/api/v1/meetings/folders', signedIn, (c) => {
	const person = c.get('person');
	const { folder_type, team_id } = c.req.query();
	// The filters of the query come on top of the visibility check, so they can only shorten the
	// list. An empty filter is ignored.
	return c.json(
		folderTable.list(
			(folder) =>
				seesFolder(person, folder) &&
				(!folder_type || folder.folder_type === folder_type) &&
				(!team_id || folder.team_id === Number(team_id))
		)
	);
});
