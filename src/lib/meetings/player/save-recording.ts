import { toApiUrl } from './addresses.ts';

/** Hands a recording to the user as a file, from wherever it is stored. */
export function saveRecording(url: string, name: string | null | undefined) {
	const link = document.createElement('a');
	link.href = toApiUrl(url);
	link.download = name || 'meeting-source';
	link.target = '_blank';
	link.rel = 'noopener noreferrer';
	link.click();
}
