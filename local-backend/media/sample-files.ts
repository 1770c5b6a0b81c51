import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { keepFile, type StoredFile } from '../store.ts';

const kept = new Map<string, StoredFile>();

/** A recording that comes with the backend; `scripts/sample-recordings.js` made it. */
export function sampleFile(name: string): StoredFile {
	const known = kept.get(name);
	if (known) return known;
	const bytes = readFileSync(join(import.meta.dirname, 'samples', name));
	const file = keepFile(bytes, name === 'mixed.mp4' ? 'audio/mp4' : 'video/mp4');
	kept.set(name, file);
	return file;
}
