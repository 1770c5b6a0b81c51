export type Depth = 'auto' | 'essential' | 'standard';

export const depthOptions: { value: Depth; label: string }[] = [
	{ value: 'auto', label: 'Auto (recommended)' },
	{ value: 'essential', label: 'Essential (short & lean)' },
	{ value: 'standard', label: 'Standard (full coverage)' }
];

const complexWords = [
	'appendix',
	'milestone',
	'sow',
	'statement of work',
	'deliverable',
	'liability',
	'indemnity',
	'sla',
	'service level',
	'termination',
	'payment schedule',
	'ip',
	'intellectual property'
];

/** Lean unless the prompt asks for more, for the types that can be. */
const LONGEST_LEAN_PROMPT = 500;
const leanTypes = ['nda', 'rental'];

export function pickTemplateDepth(
	chosen: Depth,
	type: string,
	prompt: string
): Exclude<Depth, 'auto'> {
	if (chosen !== 'auto') return chosen;
	const text = prompt.toLowerCase();
	const isComplex = complexWords.some((word) => text.includes(word));
	const isLean = leanTypes.includes(type) && !isComplex && prompt.length <= LONGEST_LEAN_PROMPT;
	return isLean ? 'essential' : 'standard';
}
