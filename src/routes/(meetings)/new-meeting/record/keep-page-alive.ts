import { keepAwake } from '#lib/native/keep-awake.ts';
import { local } from '#lib/storage.ts';

const BEAT_MS = 15_000;

const mobile = /Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i;

/** Tablets may say that they are computers. */
const isMobile = () =>
	mobile.test(navigator.userAgent) ||
	(navigator.platform === 'MacIntel' && navigator.maxTouchPoints > 1);

/** A page that plays something is put to sleep last, even when nobody can hear it. */
function playSilence(signal: AbortSignal) {
	try {
		const audio = new AudioContext();
		const volume = new GainNode(audio, { gain: 0.001 });
		const tone = new OscillatorNode(audio, { frequency: 20 });
		tone.connect(volume).connect(audio.destination);
		tone.start();
		signal.addEventListener('abort', () => void audio.close());
	} catch (error) {
		console.warn('Audio context keep-alive failed:', error);
	}
}

/** Phones put pages to sleep, and a recording with them. */
export function keepPageAlive(elapsed: () => number, signal: AbortSignal) {
	if (!isMobile()) return;
	keepAwake('recording', signal);
	playSilence(signal);
	const beat = setInterval(() => {
		const timestamp = Date.now();
		const detail = { timestamp, elapsed: elapsed() };
		document.dispatchEvent(new CustomEvent('quillora-recording-keepalive', { detail }));
		local.set('ql-recording-keepalive', String(timestamp));
	}, BEAT_MS);
	signal.addEventListener('abort', () => clearInterval(beat));
}
