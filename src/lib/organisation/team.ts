export type Team = {
	id: number;
	name: string;
	description?: string | null;
	/** An address, or a path of the backend */
	logo_url?: string | null;
	meeting_count?: number;
	created_by_user_id: number;
	created_at: string;
	updated_at: string;
};

/** Blank optional fields are left out. */
export type TeamInput = { name: string; description?: string; logo_url?: string };

export type TeamRole = 'Member' | 'Admin';

export type TeamMember = {
	/** What removes the member */
	id: number;
	user_id: number;
	username: string;
	email: string;
	full_name?: string;
	role: TeamRole | '';
	avatar_url?: string | null;
};

export type TeamRoster = { members: TeamMember[]; member_count: number };

/** An invitation as anybody who holds its token may read it. */
export type TeamInvitation = {
	team_name: string;
	organization_name?: string;
	role: TeamRole;
	/** Missing when the link is for everybody */
	email?: string;
	/** The user name of the account that has this address */
	username?: string;
	user_exists: boolean;
	expires_at: string;
};

/** What became of a mailed invitation. */
export type InvitationReceipt = {
	message: string;
	/** Anything but "sent" means that no mail went out */
	email_status: string;
	user_existed: boolean;
};

/** A link with which anybody who holds it can join. */
export type TeamInvitationLink = { invitation_link: string };
