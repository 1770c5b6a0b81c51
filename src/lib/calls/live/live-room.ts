/** What somebody needs to join a live room. The token is for the media server alone. */
export type LiveRoomInvite = {
	ws_url: string;
	token: string;
	ice_servers?: RTCIceServer[];
};

const isFilled = (value: unknown) => typeof value === 'string' && value !== '';

export function isLiveRoomInvite(value: unknown): value is LiveRoomInvite {
	const { ws_url, token } = (value ?? {}) as Partial<LiveRoomInvite>;
	return isFilled(ws_url) && isFilled(token);
}

/** The name to show for somebody in a room, who may have joined without one. */
export function participantName(name?: string | null, identity?: string | null): string {
	const given = name?.trim();
	if (given) return given;
	if (!identity || /^u\d+$/.test(identity)) return 'Participant';
	return identity.startsWith('guest-') ? 'Guest' : identity;
}

export function nameInitial(name: string): string {
	const [first = '?'] = name.trim();
	return first.toUpperCase();
}
