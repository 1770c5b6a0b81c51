/**
 * A playlist over one fragmented MP4 file: its head, then each fragment as a range of bytes. The
 * fragments are as long as they were made to be.
 */
export function playlistOf(file: Buffer, address: string, seconds = 4): string {
	const parts = [{ at: 0, size: 0 }];
	for (let at = 0; at < file.length;) {
		const size = file.readUInt32BE(at);
		const type = file.toString('latin1', at + 4, at + 8);
		if (type === 'moof') parts.push({ at, size: 0 });
		// The index at the end belongs to no fragment
		if (type !== 'mfra') parts.at(-1)!.size += size;
		at += size;
	}
	const [head, ...fragments] = parts;
	return [
		'#EXTM3U',
		'#EXT-X-VERSION:7',
		`#EXT-X-TARGETDURATION:${seconds + 1}`,
		'#EXT-X-PLAYLIST-TYPE:VOD',
		`#EXT-X-MAP:URI="${address}",BYTERANGE="${head!.size}@0"`,
		...fragments.flatMap(({ at, size }) => [
			`#EXTINF:${seconds},`,
			`#EXT-X-BYTERANGE:${size}@${at}`,
			address
		]),
		'#EXT-X-ENDLIST',
		''
	].join('\n');
}
