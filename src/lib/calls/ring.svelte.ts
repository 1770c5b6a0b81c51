type RingKind = 'incoming' | 'ringback';

type Pattern = {
	/** Hz, one after the other */
	tones: number[];
	/** In seconds, as the other lengths */
	toneLength: number;
	gap: number;
	period: number;
	gain: number;
	/** Milliseconds on, off, on */
	vibration?: number[];
};

const ringPatterns: Record<RingKind, Pattern> = {
	incoming: {
		tones: [440, 659.25],
		toneLength: 0.5,
		gap: 0.12,
		period: 3.4,
		gain: 0.16,
		vibration: [400, 150, 400]
	},
	ringback: { tones: [392], toneLength: 1, gap: 0, period: 4, gain: 0.07 }
};

const ATTACK = 0.06;
const RELEASE = 0.18;
/** An exponential ramp can't begin or end at nothing */
const SILENCE = 0.0001;
const TAIL = 0.05;
const DECISION_MS = 400;

function createContext(): AudioContext | null {
	const { AudioContext, webkitAudioContext } = window as typeof window & {
		webkitAudioContext?: typeof window.AudioContext;
	};
	const Context = AudioContext ?? webkitAudioContext;
	return Context ? new Context() : null;
}

function scheduleRingTone(context: AudioContext, start: number, hertz: number, pattern: Pattern) {
	const { toneLength, gain: peak } = pattern;
	const oscillator = context.createOscillator();
	const volume = context.createGain();
	oscillator.frequency.value = hertz;
	volume.gain.setValueAtTime(SILENCE, start);
	volume.gain.exponentialRampToValueAtTime(peak, start + ATTACK);
	volume.gain.setValueAtTime(peak, start + toneLength - RELEASE);
	volume.gain.exponentialRampToValueAtTime(SILENCE, start + toneLength);
	oscillator.connect(volume).connect(context.destination);
	oscillator.start(start);
	oscillator.stop(start + toneLength + TAIL);
}

/** Rings without sound files, and knows whether anybody can hear it: browsers want a tap first. */
export class Ring {
	audio = $state<'idle' | 'unsupported' | 'audible' | 'blocked'>('idle');
	#kind: RingKind | null = null;
	#context: AudioContext | null | undefined;
	#create: () => AudioContext | null;
	#pattern: ReturnType<typeof setInterval> | undefined;
	#decision: ReturnType<typeof setTimeout> | undefined;

	constructor(create = createContext) {
		this.#create = create;
	}

	start(kind: RingKind) {
		if (kind === this.#kind) return;
		this.#clearTimers();
		this.#kind = kind;
		void this.#resume(kind);
	}

	/** To be called within a tap, which may allow what was blocked before. */
	retry = () => {
		if (this.#kind) void this.#resume(this.#kind);
	};

	stop() {
		if (!this.#kind) return;
		this.#kind = null;
		this.#clearTimers();
		this.audio = 'idle';
		vibrate(0);
		this.#context?.suspend().catch(() => {});
	}

	#clearTimers() {
		clearInterval(this.#pattern);
		clearTimeout(this.#decision);
		this.#pattern = undefined;
	}

	async #resume(kind: RingKind) {
		const context = (this.#context ??= this.#create());
		if (!context) {
			this.audio = 'unsupported';
			return;
		}
		const decide = () => {
			if (kind === this.#kind) this.audio = context.state === 'running' ? 'audible' : 'blocked';
		};
		clearTimeout(this.#decision);
		// Before the first tap some browsers neither allow nor refuse
		this.#decision = setTimeout(decide, DECISION_MS);
		try {
			await context.resume();
		} catch {
			if (kind === this.#kind) this.audio = 'blocked';
			return;
		}
		if (kind !== this.#kind) return;
		clearTimeout(this.#decision);
		decide();
		if (this.audio !== 'audible' || this.#pattern) return;
		this.#play(context, kind);
		this.#pattern = setInterval(() => this.#play(context, kind), ringPatterns[kind].period * 1000);
	}

	#play(context: AudioContext, kind: RingKind) {
		const pattern = ringPatterns[kind];
		pattern.tones.forEach((hertz, i) => {
			const start = context.currentTime + i * (pattern.toneLength + pattern.gap);
			scheduleRingTone(context, start, hertz, pattern);
		});
		if (pattern.vibration) vibrate(pattern.vibration);
	}
}

function vibrate(pattern: number | number[]) {
	try {
		navigator.vibrate?.(pattern);
	} catch {
		// A silent phone still rings
	}
}

export const ring = new Ring();
