/** What an invite link leads to. */
export type InvitePreview = {
	meeting_name: string;
	inviter_name?: string | null;
};

/** The complete address of a video room, with the pass that lets somebody in. */
export type JitsiRoomLink = { room_url: string };

/** One finished meeting as somebody without an account may read it. */
export type GuestRecap = {
	meeting_name: string;
	meeting_date: string;
	participant_count: number;
	summary?: string | null;
	action_items?: { title: string; description?: string | null }[] | null;
	transcript?: string | null;
};
