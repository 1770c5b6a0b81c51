import { readPieces, type StoredFile } from '../store.ts';

export type Measured = { kind: 'audio' | 'video'; duration: number | null };

/** Whether a recording has pictures, and how long it is; nothing for a format that nobody knows. */
export async function measure(file: StoredFile): Promise<Measured | undefined> {
	// Most runs of the backend never see an upload
	const { ALL_FORMATS, Input, CustomSource } = await import('mediabunny');
	const input = new Input({
		formats: ALL_FORMATS,
		source: new CustomSource({
			getSize: () => file.size,
			read: (start, end) => Buffer.concat([...readPieces(file, start, end)])
		})
	});
	try {
		const duration = await input.computeDuration();
		return { kind: (await input.getPrimaryVideoTrack()) ? 'video' : 'audio', duration };
	} catch {
		return undefined;
	}
}
