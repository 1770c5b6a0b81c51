/** A recording whose cameras and screens are separate files with one common sound. */
export type TrackManifest = {
	has_tracks: boolean;
	meeting_id: number;
	/** Of the whole recording */
	total_duration_seconds?: number | null;
	tracks: MeetingTrack[];
	participants: TrackParticipant[];
	/** The mixed sound */
	clock?: { ready: boolean; url?: string | null; reason?: string | null } | null;
};

export type MeetingTrack = {
	id: number | string;
	/** The two kinds of sound are in the mix already */
	kind: 'camera' | 'screenshare' | 'microphone' | 'screenshare_audio';
	url: string;
	publisher_identity: string;
	display_name?: string | null;
	/** Where it starts in the meeting */
	offset_seconds: number;
	end_seconds?: number | null;
	duration_seconds?: number | null;
};

export type TrackParticipant = {
	identity: string;
	display_name?: string | null;
	color_seed?: string | null;
	is_owner?: boolean;
	first_offset_seconds?: number;
};
