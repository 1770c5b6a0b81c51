import type { Escalation } from './escalation.ts';

const faint = 'bg-white/10';

/** The stripe along the left edge of a card */
export const stripeClasses: Record<Escalation['level'], string> = {
	none: faint,
	dormant: faint,
	late: 'bg-attention',
	escalating: 'bg-pink-400'
};
