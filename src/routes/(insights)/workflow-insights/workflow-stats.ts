import type { Atom } from '#lib/capture/atoms/atom.ts';
import { parseTime } from '#lib/time.ts';
import { SUGGESTION_KIND_PATTERNS, type PatternType } from './patterns.ts';

/** How far back atoms are counted, in calendar days */
export const INSIGHT_RANGES = {
	'24h': { label: 'Last 24 hours', days: 1 },
	'7d': { label: 'Last 7 days', days: 7 },
	'30d': { label: 'Last 30 days', days: 30 },
	all: { label: 'All time', days: Infinity }
};
export type InsightRange = keyof typeof INSIGHT_RANGES;

export type PatternStat = {
	pattern: PatternType;
	/** Of suggestions; an atom may have several of one pattern */
	count: number;
	/** In percent, as all rates here */
	avgConfidence: number;
	commitRate: number;
	recentExamples: { title: string; timestamp: string }[];
};

export type WorkflowStats = {
	range: InsightRange;
	captures: number;
	suggestions: number;
	suggestionsPerCapture: number;
	/** Of the captures */
	commitRate: number;
	patterns: PatternStat[];
	/** Of the seven that say more than "general" */
	patternTypes: number;
};

const EXAMPLES = 3;

const share = (part: number, total: number) => (total ? (100 * part) / total : 0);

const isActedOn = ({ status }: Atom) => status === 'committed' || status === 'completed';

/** The same time of day so many days ago, also over a change of the clocks */
function startOf(range: InsightRange, now: Date): number {
	const { days } = INSIGHT_RANGES[range];
	return days < Infinity ? new Date(now).setDate(now.getDate() - days) : -Infinity;
}

function patternStats(atoms: Atom[]): PatternStat[] {
	const suggested = atoms.flatMap((atom) =>
		(atom.suggested_actions ?? []).map(({ kind }) => ({
			pattern: SUGGESTION_KIND_PATTERNS.get(kind) ?? 'general',
			atom
		}))
	);
	return [...Map.groupBy(suggested, (suggestion) => suggestion.pattern)]
		.map(([pattern, found]) => {
			const atoms = found.map(({ atom }) => atom);
			const confidence = atoms.reduce((sum, atom) => sum + (atom.confidence ?? 0), 0);
			return {
				pattern,
				count: atoms.length,
				avgConfidence: share(confidence, atoms.length),
				commitRate: share(atoms.filter(isActedOn).length, atoms.length),
				recentExamples: atoms
					.slice(0, EXAMPLES)
					.map(({ title, created_at }) => ({ title, timestamp: created_at }))
			};
		})
		.sort((a, b) => b.count - a.count);
}

/** What was suggested after the captures of a time, and how much of it was acted on. */
export function workflowStats(all: Atom[], range: InsightRange, now = new Date()): WorkflowStats {
	const start = startOf(range, now);
	const atoms = all.filter((atom) => {
		const time = parseTime(atom.created_at);
		return time && time.getTime() >= start;
	});
	const patterns = patternStats(atoms);
	const suggestions = patterns.reduce((sum, { count }) => sum + count, 0);
	return {
		range,
		captures: atoms.length,
		suggestions,
		suggestionsPerCapture: atoms.length ? suggestions / atoms.length : 0,
		commitRate: share(atoms.filter(isActedOn).length, atoms.length),
		patterns,
		patternTypes: patterns.filter(({ pattern }) => pattern !== 'general').length
	};
}

const HOUR_MS = 3600_000;

/** By whole hours: half an hour is "just now". */
export function formatExampleAge(time: string, now = Date.now()): string {
	const date = parseTime(time);
	if (!date) return '';
	const hours = Math.floor((now - date.getTime()) / HOUR_MS);
	if (hours < 1) return 'just now';
	if (hours < 24) return `${hours}h ago`;
	const days = Math.floor(hours / 24);
	return days < 7 ? `${days}d ago` : date.toLocaleDateString();
}
