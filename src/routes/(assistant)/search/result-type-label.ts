import { entityStyles, fallbackEntityStyle } from '#lib/ui/entity-styles.ts';

/** A type that nobody named here reads as the backend writes it: "call_note" is a "Call note". */
export function resultTypeLabel(type?: string | null): string {
	if (!type) return fallbackEntityStyle.label;
	if (Object.hasOwn(entityStyles, type)) return entityStyles[type]!.label;
	const words = type.replaceAll('_', ' ');
	return words[0]!.toUpperCase() + words.slice(1);
}
