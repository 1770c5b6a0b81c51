import type { NeedsPlaceholder } from '../../../src/lib/documents/contract-editor.ts';

/** What a draft leaves open stands there as "[NEEDS: price]". */
const GAP = /\[NEEDS:\s*([^\]\n]+?)\s*\]/g;
const CONTEXT = 60;

/** "client_name", "Client name" and "the client name" are the same gap. */
const named = (key: string) => key.toLowerCase().replaceAll('_', ' ').replace(/^the /, '').trim();

/** Each gap once, with the words around its first place. */
export function gapsIn(text: string): NeedsPlaceholder[] {
	const found = new Map<string, NeedsPlaceholder>();
	for (const gap of text.matchAll(GAP)) {
		const key = gap[1]!;
		if (found.has(named(key))) continue;
		const end = gap.index + gap[0].length;
		found.set(named(key), {
			key,
			context_before: text
				.slice(Math.max(0, gap.index - CONTEXT), gap.index)
				.split('\n')
				.at(-1)!,
			context_after: text.slice(end, end + CONTEXT).split('\n')[0]!
		});
	}
	return [...found.values()];
}

export function fillGaps(text: string, values: Record<string, string>): string {
	const known = new Map(Object.entries(values).map(([key, value]) => [named(key), value.trim()]));
	return text.replace(GAP, (gap, key: string) => known.get(named(key)) || gap);
}

/** "The client name is Acme" fills a gap of that name; a question changes nothing. */
export function valueIn(text: string, said: string): { key: string; value: string } | undefined {
	const [, name, value] = /^([^:?]+?)(?:\s+is\s+|\s*[:=]\s*)(.*[^?])$/s.exec(said.trim()) ?? [];
	const gap = name && gapsIn(text).find(({ key }) => named(key) === named(name));
	return gap && value ? { key: gap.key, value: value.trim() } : undefined;
}
