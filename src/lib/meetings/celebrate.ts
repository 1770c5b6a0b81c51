const LASTS_MS = 3000;
const colors = ['#6366f1', '#8b5cf6', '#a855f7', '#ec4899', '#f43f5e'];

/** Confetti from both sides. */
export async function celebrate(): Promise<void> {
	const { default: confetti } = await import('canvas-confetti');
	const end = Date.now() + LASTS_MS;
	const shared = { particleCount: 3, spread: 55, colors, disableForReducedMotion: true };
	const burst = () => {
		void confetti({ ...shared, angle: 60, origin: { x: 0, y: 0.7 } });
		void confetti({ ...shared, angle: 120, origin: { x: 1, y: 0.7 } });
		if (Date.now() < end) requestAnimationFrame(burst);
	};
	burst();
}
