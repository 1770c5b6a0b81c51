import { Table } from '../store.ts';

export type FolderRow = {
	id: number;
	name: string;
	folder_type: 'private' | 'team';
	parent_id: number | null;
	user_id: number;
	team_id: number | null;
	created_at: string;
	updated_at: string;
};

export const folderTable = new Table<FolderRow>('meeting_folders');
