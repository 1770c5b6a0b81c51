import type {
	MeetingTrack,
	TrackManifest,
	TrackParticipant
} from '#lib/meetings/track-manifest.ts';

/** How close to a track's start or the meeting's end counts as there */
export const MARGIN = 0.05;
/** More videos at once would make a usual machine stutter */
const MOST_VIDEOS = 6;

export type Layout = 'grid' | 'screenshare' | 'focus';
export type TrackId = MeetingTrack['id'];

/** One participant's place on the stage. */
export type Tile = {
	participant: TrackParticipant;
	name: string;
	/** The camera that runs */
	track?: MeetingTrack;
	/** Whether there is a camera that can't be played */
	isUnavailable: boolean;
};

export type Stage = { screen?: MeetingTrack; tiles: Tile[] };

const endOf = ({ end_seconds, offset_seconds, duration_seconds }: MeetingTrack) =>
	end_seconds ?? (duration_seconds == null ? Infinity : offset_seconds + duration_seconds);

export const isLive = (track: MeetingTrack, position: number) =>
	position >= track.offset_seconds - MARGIN && position < endOf(track);

export const nameOf = ({
	display_name,
	identity
}: Pick<TrackParticipant, 'display_name' | 'identity'>) => display_name?.trim() || identity;

/** What there is to see at a position. */
export function stageAt(
	{ tracks, participants }: TrackManifest,
	position: number,
	dropped: ReadonlySet<TrackId>
): Stage {
	const live = tracks.filter((track) => isLive(track, position));
	const isFine = ({ id }: MeetingTrack) => !dropped.has(id);
	return {
		screen: live.find((track) => track.kind === 'screenshare' && isFine(track)),
		tiles: participants.map((participant) => {
			const cameras = live.filter(
				({ kind, publisher_identity }) =>
					kind === 'camera' && publisher_identity === participant.identity
			);
			const track = cameras.find(isFine);
			const isUnavailable = cameras.length > 0 && !track;
			return { participant, name: nameOf(participant), track, isUnavailable };
		})
	};
}

/** The videos that are worth decoding: a shared screen first, then the cameras in their order. */
export function videosFor(
	layout: Layout,
	{ screen, tiles, focused }: Stage & { focused?: Tile }
): Set<TrackId> {
	const shown =
		layout === 'focus' ? [focused?.track] : [screen, ...tiles.map(({ track }) => track)];
	const ids = shown.flatMap((track) => (track ? [track.id] : []));
	return new Set(ids.slice(0, MOST_VIDEOS));
}
