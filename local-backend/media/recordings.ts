import { Hono, type Context } from 'hono';
import type { MeetingMedia, PlaybackSource } from '../../src/lib/meetings/meeting.ts';
import type { TrackManifest } from '../../src/lib/meetings/track-manifest.ts';
import type { Signed } from '../accounts/sessions.ts';
import { Tickets } from '../accounts/tickets.ts';
import { mayReview } from '../admin/reviews/access.ts';
import { answerFile } from '../answer-file.ts';
import { maySee, meetingTable, type MeetingRow } from '../meetings/meetings.ts';
import { refuse } from '../request.ts';
import { readFile } from '../store.ts';
import { fullName, people, type Person } from '../world.ts';
import { mediaWithUuid, type MediaRow } from './media.ts';
import { playlistOf } from './playlist.ts';

/** Players send no sign-in, so the address of a recording says who listens. */
const passes = new Tickets<{ person_id: number; media_id: number }>('recording');
const PASS_SECONDS = 12 * 3600;

const PLAYLIST = 'master.m3u8';
const FILE = 'recording';

/** The same for hours: a new address would make a player begin anew. */
function addressOf(media: MediaRow, person: Person, part: string): string {
	const token = passes.steady({ person_id: person.id, media_id: media.id }, PASS_SECONDS);
	return `/media/recordings/${media.uuid}/${part}?token=${token}`;
}

const isPlayable = ({ file, kind }: MediaRow) => !!file && (kind === 'audio' || kind === 'video');

type Addresses = Pick<MeetingMedia, 'hls_url' | 'media_url'>;

export function addressesFor(media: MediaRow, person: Person): Addresses {
	if (!isPlayable(media)) return { hls_url: null, media_url: null };
	return {
		hls_url: media.is_fragmented ? addressOf(media, person, PLAYLIST) : null,
		media_url: addressOf(media, person, FILE)
	};
}

export function playbackFor(media: MediaRow | undefined, person: Person): PlaybackSource {
	const { hls_url = null, media_url = null } = media ? addressesFor(media, person) : {};
	const url = hls_url ?? media_url;
	return { ready: url !== null, url, source_type: hls_url ? 'hls' : 'file' };
}

export function manifestFor(
	meeting: MeetingRow,
	media: MediaRow | undefined,
	person: Person
): TrackManifest {
	const tracks = media?.tracks ?? [];
	const owner = people.get(meeting.user_id);
	const identities = new Map(tracks.map((track) => [track.identity, track]));
	return {
		has_tracks: tracks.length > 0,
		meeting_id: meeting.id,
		total_duration_seconds: media?.duration,
		tracks: tracks.map(({ kind, identity, name, offset, duration }, position) => ({
			id: position + 1,
			kind,
			url: addressOf(media!, person, `tracks/${position + 1}`),
			publisher_identity: identity,
			display_name: name,
			offset_seconds: offset,
			end_seconds: offset + duration,
			duration_seconds: duration
		})),
		participants: [...identities.values()].map(({ identity, name, offset }) => ({
			identity,
			display_name: name,
			color_seed: identity,
			is_owner: !!owner && name === fullName(owner),
			first_offset_seconds: offset
		})),
		clock: media
			? { ready: media.is_fragmented, url: addressesFor(media, person).hls_url }
			: { ready: false, reason: 'no recording' }
	};
}

const mayListen: typeof maySee = (person, meeting) =>
	maySee(person, meeting) || mayReview(person, meeting);

/** The media of the path, for whoever its token names, as long as they have the right to it. */
function admitted(c: Context, mayHave = mayListen): MediaRow {
	const pass = passes.valid(c.req.query('token') ?? '');
	const media = mediaWithUuid(c.req.param('uuid') ?? '');
	const person = people.get(pass?.person_id ?? 0);
	const meeting = meetingTable.get(media?.meeting_id ?? 0);
	const isAllowed =
		media && meeting && person && pass?.media_id === media.id && mayHave(person, meeting);
	return isAllowed ? media : refuse(403, 'This address has expired');
}

export const recordings = new Hono<Signed>();
const address = '/media/recordings/:uuid';

recordings.get(`${address}/${PLAYLIST}`, (c) => {
	const { file, is_fragmented } = admitted(c);
	if (!file || !is_fragmented) return refuse(404, 'This recording has no playlist');
	c.header('Content-Type', 'application/vnd.apple.mpegurl');
	return c.body(playlistOf(Buffer.from(readFile(file)), FILE));
});

recordings.get(`${address}/${FILE}`, (c) => {
	const media = admitted(c);
	return answerFile(c, media.file ?? refuse(404, 'No recording is stored'));
});

recordings.get(`${address}/tracks/:number`, (c) => {
	const track = admitted(c, maySee).tracks[Number(c.req.param('number')) - 1];
	return answerFile(c, track?.file ?? refuse(404, 'No such track'));
});
