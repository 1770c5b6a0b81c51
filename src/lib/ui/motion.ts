import { prefersReducedMotion } from 'svelte/motion';

/** Duration for a Svelte transition, which the stylesheet's reduced-motion rule can't reach. */
export const motionMs = (duration: number) => (prefersReducedMotion.current ? 0 : duration);
