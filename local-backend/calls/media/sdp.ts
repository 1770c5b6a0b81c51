const sectionsOf = (sdp: string) => sdp.split(/(?=^m=)/m).slice(1);
const midOf = (section: string) => section.match(/^a=mid:(\S+)/m)?.[1];

/** The tracks that an offer sends: the place of each in the connection, by the client's name for it. */
export function offeredTracks(sdp: string): Map<string, string | undefined> {
	const offered = new Map<string, string | undefined>();
	for (const section of sectionsOf(sdp)) {
		const track = section.match(/^a=msid:\S+ (\S+)/m)?.[1];
		const sends = /^a=(sendrecv|sendonly)\r?$/m.test(section);
		if (track && sends) offered.set(track, midOf(section));
	}
	return offered;
}

export const hasSeveralSizes = (sdp: string) => /^a=simulcast:/m.test(sdp);
export const inOneSize = (sdp: string) => sdp.replace(/^a=(simulcast|rid):.*\r\n/gm, '');

/** A browser sends the first codec of an answer, so the wanted one has to lead in its section. */
export function preferCodecs(
	sdp: string,
	wantedAt: (mid: string | undefined) => string | undefined
): string {
	let sorted = sdp;
	for (const section of sectionsOf(sdp)) {
		const wanted = wantedAt(midOf(section))?.toLowerCase();
		if (!wanted) continue;
		const types = [...section.matchAll(/^a=rtpmap:(\d+) ([^/]+)/gm)]
			.filter(([, , codec]) => codec?.toLowerCase() === wanted)
			.map(([, type]) => type);
		const withWantedFirst = section.replace(
			/^(m=\S+ \S+ \S+) (.+?)\r\n/,
			(_line, start: string, all: string) => {
				const others = all.split(' ').filter((type) => !types.includes(type));
				return `${start} ${[...types, ...others].join(' ')}\r\n`;
			}
		);
		sorted = sorted.replace(section, () => withWantedFirst);
	}
	return sorted;
}
