import { motionMs } from '#lib/ui/motion.ts';

/** Whoever opens a log of hundreds mustn't wait for its end. */
const ENTERING = 12;

/** One card after the other, as parameters of a transition. */
export const entrance = (position: number, stepMs: number) =>
	position < ENTERING
		? { duration: motionMs(200), delay: motionMs(position * stepMs) }
		: { duration: 0 };
