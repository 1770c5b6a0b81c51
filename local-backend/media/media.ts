import { randomUUID } from 'node:crypto';
import type { Conversation } from './conversations.ts';
import { Table, type StoredFile } from '../store.ts';

/** One camera, shared screen or microphone of a recording that was made in separate tracks. */
export type TrackRow = {
	kind: 'camera' | 'screenshare' | 'microphone' | 'screenshare_audio';
	file: StoredFile;
	identity: string;
	name: string;
	offset: number;
	duration: number;
};

/** What a meeting was made from: a recording, notes or a link. */
export type MediaRow = {
	id: number;
	uuid: string;
	meeting_id: number;
	kind: 'audio' | 'video' | 'text' | 'link';
	filename: string;
	file: StoredFile | null;
	/** Whether the file consists of fragments that a playlist can name */
	is_fragmented: boolean;
	/** In seconds; null when nobody can tell */
	duration: number | null;
	language: string | null;
	/** Asked for by name, in place of hearing the language */
	wanted_language: string | null;
	template_id: string;
	/** What was chosen beside the template, as it was sent */
	processing_config: Record<string, unknown>;
	tracks: TrackRow[];
	/** What is said in a sample recording */
	conversation: Conversation | null;
	created_at: string;
};

/** Shared with the meetings, so that a number names one recording whichever it belongs to. */
export const numbers = { last: 0 };

export const mediaTable = new Table<MediaRow>('media', {}, numbers);

export const addMedia = (details: Pick<MediaRow, 'meeting_id' | 'kind'> & Partial<MediaRow>) =>
	mediaTable.add({
		uuid: randomUUID(),
		filename: '',
		file: null,
		is_fragmented: false,
		duration: null,
		language: null,
		wanted_language: null,
		template_id: 'standard_meeting',
		processing_config: {},
		tracks: [],
		conversation: null,
		created_at: new Date().toISOString(),
		...details
	});

export const mediaWithUuid = (uuid: string) => mediaTable.list((media) => media.uuid === uuid)[0];
