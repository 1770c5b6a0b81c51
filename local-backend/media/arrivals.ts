/*
 * Turns a file that has been stored, and the text fields sent along with it, into a meeting with a
 * media row. readAbout comes first: it parses the fields and refuses a team or project that the
 * person may not use. Its result goes to takeIn, which adds and files the meeting, adds the media,
 * ties the two together by their ids and starts the processing.
 */
import * as v from 'valibot';
import { fileAway } from '../meetings/folders.ts';
import { addMeeting } from '../meetings/meetings.ts';
import { tidied } from '../meetings/naming.ts';
import { contactsOf } from '../organisation/contacts.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { teamOf } from '../organisation/teams.ts';
import { checked } from '../request.ts';
import type { StoredFile } from '../store.ts';
import type { Person } from '../world.ts';
import { addMedia, type MediaRow } from './media.ts';
import { workOn } from './processing.ts';

/**
 * Reads a field whose text is JSON: "[1,2]" becomes a list of two numbers and is then checked
 * against the schema. A field that is missing skips all of this.
 */
const json = <S extends v.GenericSchema>(schema: S) =>
	v.optional(
		v.pipe(
			v.string(),
			v.transform((text): unknown => {
				try {
					return JSON.parse(text);
				} catch {
					// The schemas used here take lists or records, so undefined fails them and
					// broken JSON is refused like any other wrong value.
					return undefined;
				}
			}),
			schema
		)
	);
const text = v.optional(v.string(), '');
/**
 * Digits only: "12" becomes 12, while an empty text or "-1" is refused.
 */
const id = v.optional(v.pipe(v.string(), v.regex(/^\d+$/), v.transform(Number)));
const texts = v.array(v.string());
const tagMap = json(v.record(v.string(), texts));

/** What is told about a file beside its bytes, all as texts. */
const aboutFile = v.object({
	title: text,
	description: text,
	language: text,
	template_id: v.optional(v.string()),
	meeting_type: text,
	team_id: id,
	project_id: id,
	attendee_contact_ids: json(v.array(v.number())),
	labels: json(texts),
	meeting_tags: tagMap,
	tags: tagMap,
	processing_config: json(v.record(v.string(), v.unknown())),
	summary_format: v.optional(v.string()),
	source_type: v.optional(v.string())
});

export type AboutFile = v.InferOutput<typeof aboutFile>;

/** Refuses before a single byte is kept what could not be filed in the end. */
export function readAbout(person: Person, sent: Record<string, unknown>): AboutFile {
	const about = checked(aboutFile, sent);
	// Called for its refusal alone; the team itself is not needed yet.
	if (about.team_id !== undefined) teamOf(person, about.team_id);
	if (about.project_id !== undefined) openProjectFor(person, about.project_id);
	return about;
}

/** Labels can be changed after the tags were chosen, which are then sent without them. */
function tagsOf({ template_id, labels, meeting_tags, tags = {} }: AboutFile) {
	// With a template, meeting_tags count and "tags" is ignored. Labels ["c"] replace the labels
	// within meeting_tags and leave its other keys, while an empty list of labels replaces
	// nothing.
	if (template_id === undefined) return tags;
	return { ...meeting_tags, ...(labels?.length && { labels }) };
}

function kindOf({ type }: StoredFile, filename: string, source?: string): MediaRow['kind'] {
	if (source === 'youtube') return 'link';
	// The name decides where the type says too little: "notes.md" sent as application/octet-stream
	// is still text. What is neither text nor sound counts as video.
	if (type.startsWith('text/') || /\.(txt|md|csv)$/i.test(filename)) return 'text';
	const isSound = type.startsWith('audio/') || /\.(mp3|wav|ogg|flac|m4a)$/i.test(filename);
	return isSound ? 'audio' : 'video';
}

/** Makes a meeting of a file that has arrived, and begins to work on it. */
export function takeIn(person: Person, file: StoredFile, filename: string, about: AboutFile) {
	// Ids of contacts that are not the person's own are dropped without a refusal.
	const own = new Set(contactsOf(person).map((contact) => contact.id));
	const meeting = addMeeting(person, {
		name: about.title.trim() || tidied(filename),
		description: about.description,
		team_id: about.meeting_type === 'private' ? null : (about.team_id ?? null),
		project_id: about.project_id ?? null,
		attendee_contact_ids: (about.attendee_contact_ids ?? []).filter((id) => own.has(id)),
		tags: tagsOf(about)
	});
	fileAway(meeting);
	// Below, an empty language and "auto" both become null, which leaves the choice to the
	// transcription.
	const { language, template_id, processing_config, summary_format } = about;
	const media = addMedia({
		meeting_id: meeting.id,
		kind: kindOf(file, filename, about.source_type),
		filename,
		file,
		wanted_language: language && language !== 'auto' ? language : null,
		...(template_id && { template_id }),
		processing_config: { ...processing_config, ...(summary_format && { summary_format }) }
	});
	// The media row needs the meeting's id first, so the way back can only be set now. It has to
	// be there before the work begins.
	meeting.media_id = media.id;
	workOn(meeting, 'uploaded');
	return { meeting_id: meeting.id, document_id: media.id, uuid: media.uuid };
}
