import type { SuggestedAction } from './atom.ts';

const names = new Map([
	['start', 'Start now'],
	['defer', 'Defer']
]);

/** What a suggested action is called; pages differ in how they name a time that has no label. */
export function suggestedActionLabel(
	{ kind, label, args }: Pick<SuggestedAction, 'kind'> & Partial<SuggestedAction>,
	scheduleLabel: (when?: string) => string
): string {
	if (label) return label;
	return kind === 'schedule' ? scheduleLabel(args?.when) : (names.get(kind) ?? kind);
}
