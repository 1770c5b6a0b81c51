import {
	RTCPeerConnection,
	RTCRtpCodecParameters,
	useAudioLevelIndication,
	useSdesMid,
	useSdesRTPStreamId,
	useTransportWideCC,
	type RTCSessionDescription
} from 'werift';

const opus = new RTCRtpCodecParameters({ mimeType: 'audio/opus', clockRate: 48000, channels: 2 });
const picture = {
	clockRate: 90000,
	// Without reports on the line the browser stays at its first, small rate
	rtcpFeedback: [{ type: 'nack' }, { type: 'nack', parameter: 'pli' }, { type: 'transport-cc' }]
};
const vp8 = { ...picture, mimeType: 'video/VP8' };
const h264 = {
	...picture,
	mimeType: 'video/H264',
	parameters: 'level-asymmetry-allowed=1;packetization-mode=1;profile-level-id=42e01f'
};

/** One direction of somebody's line: what they send, or what they get. */
export const newConnection = () =>
	new RTCPeerConnection({
		codecs: {
			audio: [opus],
			video: [h264, vp8].map((codec) => new RTCRtpCodecParameters(codec))
		},
		headerExtensions: {
			audio: [useSdesMid(), useAudioLevelIndication()],
			video: [useSdesMid(), useSdesRTPStreamId(), useTransportWideCC()]
		},
		iceServers: [],
		iceAdditionalHostAddresses: ['127.0.0.1'],
		iceUseIpv6: false,
		bundlePolicy: 'max-bundle'
	});

/**
 * Describes this end of the line. Told of no server, the library would ask a public one for this
 * machine's address first, which takes seconds and tells outsiders of every call.
 */
export async function describe(
	connection: RTCPeerConnection,
	description: RTCSessionDescription
): Promise<string> {
	for (const { connection: ice } of connection.iceTransports) ice.stunServer = undefined;
	await connection.setLocalDescription(description);
	return connection.localDescription!.sdp;
}
