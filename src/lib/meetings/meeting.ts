/** What an AI wrote: the text itself, or an object that holds it under one of several names. */
export type ArtifactContent = string | Record<string, unknown>;

/** Where a recording is played from; usable only when `ready` and with an address. */
export type PlaybackSource = {
	ready: boolean;
	url: string | null;
	source_type?: 'hls' | 'stream' | 'file' | (string & {});
};

/** The recording or upload behind a meeting. */
export type MeetingMedia = {
	id?: number;
	/** Its public id; an id with a "-" is always one of these */
	uuid?: string;
	/** Can be ahead of or behind the meeting's own */
	status?: string;
	/** Anything but "audio" is a video */
	media_type?: 'audio' | 'video' | (string & {});
	/** In seconds; a live stream has none */
	duration?: number | null;
	/** "unknown", "und" and "auto" are no language */
	detected_language?: string | null;
	/** Whether each participant was recorded separately */
	has_tracks?: boolean;
	playback?: PlaybackSource | null;
	hls_url?: string | null;
	media_url?: string | null;
	stream_url?: string | null;
	filename?: string | null;
	original_filename?: string | null;
	key_decisions?: ArtifactContent | null;
	meeting_minutes?: ArtifactContent | null;
};

export type MeetingAttendee = {
	/** The contact's, for a contact */
	id: number;
	kind: 'contact' | (string & {});
	name: string;
	email: string | null;
	linked_user_id: number | null;
	/** Whether the meeting is shared with them, since they have an account */
	shares: boolean;
};

export type MeetingStatus =
	| 'uploaded'
	| 'awaiting_recording'
	| 'processing'
	| 'transcribed'
	| 'summarized'
	| 'completed'
	| 'failed'
	| 'live'
	| (string & {});

/** One meeting in full. Beside these it may tell which AI wrote what; `artifactProvenance` reads that. */
export type Meeting = {
	id: number;
	name?: string | null;
	/** Preferred to `name` by the list of contracts */
	title?: string | null;
	description?: string | null;
	/** When it took place */
	date?: string | null;
	created_at?: string | null;
	updated_at?: string | null;
	/** Its owner */
	user_id?: number;
	/** Null for a private one */
	team_id?: number | null;
	folders?: { id?: number; name: string }[];
	/** "/media/{uuid}" of the upload */
	href?: string | null;
	/** "meeting-..." is a live room of the app */
	room_name?: string | null;
	is_live?: boolean;
	/** Until this person has seen the finished meeting */
	is_unread?: boolean;
	status?: MeetingStatus | null;
	/** Why the processing failed */
	error?: string | null;
	/** HTML */
	summary?: ArtifactContent | null;
	/** Markdown, as the minutes */
	key_decisions?: ArtifactContent | null;
	meeting_minutes?: ArtifactContent | null;
	attendees?: MeetingAttendee[];
	quality_review_allowed?: boolean;
	media?: MeetingMedia | null;
};

/** What a change of a meeting may hold; the backend keeps what isn't sent. */
export type MeetingChange = {
	name?: string;
	description?: string;
	team_id?: number | null;
	attendee_contact_ids?: number[];
};
