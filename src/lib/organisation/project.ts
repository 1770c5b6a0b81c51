export type ProjectStatus = 'active' | 'on_hold' | 'completed' | 'archived';

export type Project = {
	id: number;
	name: string;
	description: string | null;
	/** "#" and six hexadecimal digits */
	color: string | null;
	/** Others than these occur and are shown as they are */
	status: ProjectStatus | (string & {});
	is_archived: boolean;
	team_id: number | null;
	task_count: number;
	open_task_count: number;
	meeting_count: number;
	document_count: number;
	atom_count: number;
	last_activity_at?: string;
};

export type ProjectInput = Pick<Project, 'name' | 'description' | 'color'>;

export type ProjectRole = 'owner' | 'editor' | 'viewer';

export type ProjectMember = {
	user_id: number;
	role: ProjectRole;
	username?: string;
	email?: string;
	full_name?: string;
};

/** Who may see a project. */
export type ProjectAccess = {
	team_id: number | null;
	/** Everybody in the team may edit, unless they have an entry of their own */
	team_shared: boolean;
	/** The people who were given access one by one */
	members?: ProjectMember[];
};
