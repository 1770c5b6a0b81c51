import type { LiveRoomInvite } from './live-room.ts';

export type CallStatus = 'ringing' | 'accepted' | 'ended' | 'failed' | 'declined' | 'missed';

/** A call between two people, as the backend sends it to one of them. */
export type Call = {
	id: number;
	status: CallStatus;
	/** Whether the signed-in user placed this call */
	is_caller: boolean;
	/** Name of the other person */
	other_party?: string | null;
	/** Without a zone it means UTC */
	answered_at?: string | null;
	/** The one of this user's devices that carries the call */
	active_device_id?: string | null;
	/** This user's microphone and camera, and the other person's camera, as last reported */
	self_muted?: boolean | null;
	self_video?: boolean | null;
	other_video?: boolean | null;
	video_allowed?: boolean;
	/** In the answer to placing a call: how many of the other person's devices rang */
	rang_devices?: number;
	// In the answers that let this device into the call's room
} & Partial<LiveRoomInvite>;

/** Whether somebody who isn't among the user's contacts yet should be kept after a call. */
export type ContactSuggestionAnswer = {
	suggested: boolean;
	display_name: string | null;
	/** A contact of that name who has no account linked yet */
	existing_contact_name: string | null;
};
