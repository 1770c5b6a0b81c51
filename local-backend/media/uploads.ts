import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { formOf, sentFile } from '../form.ts';
import { refuse } from '../request.ts';
import { newFile, Table, writeFile, type StoredFile } from '../store.ts';
import { meetingTable } from '../meetings/meetings.ts';
import type { Person } from '../world.ts';
import { mediaTable, type MediaRow } from './media.ts';
import { readAbout, takeIn } from './arrivals.ts';

/** A file that arrives in parts; the query of its address tells it from others of its sender. */
type UploadRow = {
	id: number;
	user_id: number;
	query: string;
	/** What has arrived; the media has it in the end */
	file: StoredFile | null;
	media_id: number | null;
	begun_at: number;
};

const table = new Table<UploadRow>('uploads');
const GIVEN_UP_MS = 24 * 3600_000;

/**
 * Nobody continues an upload, so one that broke off yesterday only takes up room. One that arrived is
 * remembered: a phone whose answer got lost may ask again after days.
 */
function dropGivenUp() {
	for (const { id, file, begun_at } of table.list())
		if (file && Date.now() - begun_at > GIVEN_UP_MS) table.remove(id);
}

/** The latest request that writes to an upload: one that was given up may still be arriving. */
const writers = new WeakMap<UploadRow, symbol>();

async function* onlyWhile(isCurrent: () => boolean, body: AsyncIterable<Uint8Array>) {
	const check = () => isCurrent() || refuse(409, 'This part was sent again');
	for await (const bytes of body) {
		check();
		yield bytes;
	}
	check();
}

const typeOf = (filename: string) =>
	({
		mp3: 'audio/mpeg',
		wav: 'audio/wav',
		ogg: 'audio/ogg',
		flac: 'audio/flac',
		m4a: 'audio/mp4',
		mp4: 'video/mp4',
		mov: 'video/quicktime',
		webm: 'video/webm',
		mkv: 'video/x-matroska',
		txt: 'text/plain'
	})[/\.(\w+)$/.exec(filename.toLowerCase())?.[1] ?? ''] ?? 'application/octet-stream';

const namesOf = ({ meeting_id, id, uuid }: MediaRow) => ({ meeting_id, document_id: id, uuid });

export const uploads = new Hono<Signed>();

uploads.put('/api/v1/media/upload-chunked', signedIn, async (c) => {
	const person = c.get('person');
	const range = /^bytes (\d+)-(\d+)\/(\d+)$/.exec(c.req.header('Content-Range') ?? '');
	const [first, last, total] = range?.slice(1).map(Number) ?? [];
	if (first === undefined || last === undefined || total === undefined || !c.req.raw.body)
		return refuse(422, 'Say which part of the file this is');
	const about = readAbout(person, c.req.query());
	// Apart from the time at its beginning it is the name that the file had
	const filename = (c.req.query('filename') ?? '').replace(/^\d+_/, '');

	const query = new URL(c.req.url).search;
	const [known] = table.list((one) => one.user_id === person.id && one.query === query);
	if (!known) dropGivenUp();
	const upload =
		known ??
		table.add({
			user_id: person.id,
			query,
			file: newFile(typeOf(filename)),
			media_id: null,
			begun_at: Date.now()
		});
	const answer = () => {
		const media = mediaTable.get(upload.media_id ?? 0);
		// Its person may have deleted the meeting since; it arrived all the same
		return c.json(media ? namesOf(media) : {});
	};
	// The answer to the last part got lost, so it comes again
	if (!upload.file) return answer();
	if (first > upload.file.size) return refuse(416, 'An earlier part is missing');

	const me = Symbol();
	writers.set(upload, me);
	const body = c.req.raw.body as unknown as AsyncIterable<Uint8Array>;
	const begun = { ...upload.file, size: first };
	upload.file = begun;
	const file = await writeFile(
		begun,
		first,
		onlyWhile(() => writers.get(upload) === me, body)
	);
	if (file.size !== last + 1) return refuse(400, 'This part is incomplete');
	upload.file = file;
	if (file.size < total) return c.body(null, 308 as 200);
	upload.media_id = takeIn(person, file, filename, about).document_id;
	upload.file = null;
	return answer();
});

/** A recording is named after the moment it began; with the same name it comes again. */
const recordedName = /^recording-\d{4}-\d\d-\d\dT[\d:.]+Z\.\w+$/;

const sentBefore = (person: Person, name: string) =>
	recordedName.test(name)
		? mediaTable.list(
				({ filename, meeting_id }) =>
					filename === name && meetingTable.get(meeting_id)?.user_id === person.id
			)[0]
		: undefined;

const form = v.looseObject({ file: sentFile('Choose a file that is not empty') });

uploads.post('/api/v1/media/upload', signedIn, async (c) => {
	const { file: sent, ...fields } = await formOf(c, form);
	const { name, ...file } = sent;
	const person = c.get('person');
	const known = sentBefore(person, name);
	if (known) return c.json(namesOf(known));
	return c.json(takeIn(person, file, name, readAbout(person, fields)), 201);
});
