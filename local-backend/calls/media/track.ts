import type { TrackInfo } from '@livekit/protocol';
import type { MediaStreamTrack, RTCRtpCodecParameters } from 'werift';

/** A track that somebody publishes. */
export type Track = {
	info: TrackInfo;
	/** The client's own name for it */
	cid: string;
	wantedCodec?: string;
	/** Its place in the connection, from the first offer that carries it */
	mid?: string;
	source?: MediaStreamTrack;
	codec?: RTCRtpCodecParameters;
	askForPicture?: () => void;
};
