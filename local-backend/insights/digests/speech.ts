import { once } from 'node:events';
import { Worker } from 'node:worker_threads';

/** The voice knows no other letters, and would leave them out. */
const spelledOut: Record<string, string> = { æ: 'ae', ø: 'o', ß: 'ss', Æ: 'Ae', Ø: 'O', '’': "'" };

const inPlainLetters = (text: string) =>
	text
		.replace(/[æøßÆØ’]/g, (letter) => spelledOut[letter]!)
		.normalize('NFD')
		.replace(/\p{M}/gu, '');

/** Says a text, as a WAV file. Speaking takes seconds, during which everybody else is answered. */
export async function speak(text: string): Promise<Uint8Array> {
	const worker = new Worker(new URL('./speech-worker.ts', import.meta.url), {
		workerData: inPlainLetters(text),
		execArgv: ['--disable-warning=ExperimentalWarning']
	});
	const [speech] = await once(worker, 'message');
	return speech;
}
