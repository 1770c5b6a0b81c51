import { firstPresent, firstText, toRecord, type LooseRecord } from './loose-record.ts';

/** Who wrote an artifact. */
export type AiProvenance = {
	provider: string | null;
	model: string | null;
	/** The configured model, when another one wrote */
	requestedModel: string | null;
	/** Null when nobody knows */
	fallbackUsed: boolean | null;
	fallbackReason: string | null;
};

export type ArtifactKey =
	'summary' | 'action_points' | 'notes' | 'key_decisions' | 'meeting_minutes';

const meanings: [boolean, string][] = [
	[true, 'true yes used fallback fallback_used fallback_succeeded degraded'],
	[
		false,
		'false no none not_used not_needed not_required not_attempted primary primary_succeeded direct'
	]
];

export function parseFallbackFlag(value: unknown): boolean | null {
	if (typeof value === 'boolean') return value;
	if (typeof value === 'number') return value > 0;
	if (typeof value !== 'string') return null;
	const word = value.trim().toLowerCase();
	return meanings.find(([, words]) => words.split(' ').includes(word))?.[0] ?? null;
}

export const normalizeProvider = (provider: string | null | undefined): string | null =>
	provider
		?.replace(/^\s*ProviderType\./i, '')
		.trim()
		.toLowerCase() || null;

export const hasProvenance = (provenance: AiProvenance | null | undefined): boolean =>
	!!provenance &&
	!!(
		provenance.provider ||
		provenance.model ||
		provenance.fallbackUsed !== null ||
		provenance.fallbackReason
	);

/** The provenance if it tells anything, so that another source can be asked instead. */
export const informative = (provenance: AiProvenance) =>
	hasProvenance(provenance) ? provenance : null;

/** Reads any of the shapes in which the backend tells who wrote something. */
export function normalizeProvenance(value: unknown): AiProvenance {
	const raw = toRecord(value);
	const nested = toRecord(
		firstPresent(raw.provenance, raw.generation, raw.artifact_metadata, raw.metadata)
	);
	const part = (name: string) => toRecord(firstPresent(raw[name], nested[name]));
	const actual = part('actual');
	const fallback = part('fallback');
	const plainFallback = typeof raw.fallback === 'object' ? null : raw.fallback;
	const attempts = [raw.attempts, nested.attempts].find(Array.isArray) ?? [];

	const flag = parseFallbackFlag(
		firstPresent(
			raw.fallbackUsed,
			raw.fallback_used,
			raw.used_fallback,
			raw.is_fallback,
			raw.fallback_occurred,
			raw.fallback_status,
			plainFallback,
			nested.fallback_used,
			nested.used_fallback,
			nested.is_fallback,
			nested.fallback_status,
			fallback.used,
			fallback.status
		)
	);
	return {
		provider: normalizeProvider(
			firstText(
				raw.provider_used,
				raw.actual_provider,
				raw.selected_provider,
				raw.provider,
				actual.provider_used,
				actual.provider,
				nested.provider_used,
				nested.actual_provider,
				nested.provider,
				raw.engine
			)
		),
		model: firstText(
			raw.model_used,
			raw.actual_model,
			raw.selected_model,
			raw.model,
			actual.model_used,
			actual.model,
			nested.model_used,
			nested.actual_model,
			nested.model
		),
		requestedModel: firstText(
			raw.requestedModel,
			raw.requested_model,
			part('requested').model,
			nested.requested_model
		),
		fallbackUsed: flag ?? (attempts.length > 1 ? true : null),
		fallbackReason: firstText(
			raw.fallbackReason,
			raw.fallback_reason,
			raw.fallback_message,
			nested.fallback_reason,
			nested.fallback_message,
			fallback.reason,
			fallback.message
		)
	};
}

/** Who wrote one artifact of a meeting, or of an answer that brings the artifact itself. */
export function artifactProvenance(record: unknown, key: ArtifactKey): AiProvenance {
	const meeting = toRecord(record);
	const media = toRecord(meeting.media);
	const places = [meeting, media];
	const entryOf = (place: LooseRecord) =>
		toRecord(firstPresent(place.artifact_provenance, place.artifact_metadata, place.provenance))[
			key
		];
	const candidates = [
		...places.map(entryOf),
		...places.map((place) => place[`${key}_provenance`]),
		...places.map((place) => toRecord(place.artifacts)[key]),
		meeting
	];
	for (const candidate of candidates) {
		const provenance = normalizeProvenance(candidate);
		if (hasProvenance(provenance)) return provenance;
	}
	const flat = (...names: string[]) =>
		firstPresent(...places.flatMap((place) => names.map((name) => place[`${key}_${name}`])));
	return normalizeProvenance({
		provider_used: flat('provider_used', 'provider'),
		model_used: flat('model_used', 'model'),
		fallback_used: flat('fallback_used'),
		fallback_reason: flat('fallback_reason')
	});
}

const families: [string, string[]][] = [
	['ollama', ['ollama', 'local']],
	['claude-opus-5', ['opus-5', 'opus 5', 'claude-opus']],
	['gpt-5.6-luna', ['gpt-5.6-luna', 'gpt 5.6 luna', 'gpt-5.6-sol', 'gpt 5.6 sol']]
];

/** Models that differ only in their version or spelling count as one. */
export function modelFamily(model: string | null | undefined, provider?: string | null): string {
	const plain = (text: string) => text.toLowerCase().replaceAll('_', '-');
	const full = plain(`${provider ?? ''} ${model ?? ''}`);
	const family = families.find(([, marks]) => marks.some((mark) => full.includes(mark)));
	return family?.[0] ?? plain(model ?? '');
}
