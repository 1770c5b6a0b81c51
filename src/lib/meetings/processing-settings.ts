import type { ProcessingTemplate } from './processing-template.ts';

type Section = 'processing_steps' | 'quality' | 'anonymization' | 'ai_models' | 'output';

/** A setting's usual value, the section of a template that may say otherwise, and its name there. */
type Field = [usual: boolean | number | string, section?: Section, name?: string];

/** What can be chosen by hand for a recording that is processed again. */
const adjustable = {
	transcription: [true, 'processing_steps'],
	summarization: [true, 'processing_steps'],
	action_points: [true, 'processing_steps'],
	key_decisions: [true, 'processing_steps'],
	meeting_minutes: [false, 'processing_steps', 'create_meeting_minutes'],
	follow_up_questions: [false, 'processing_steps', 'generate_follow_up_questions'],
	smart_search_indexing: [true, 'processing_steps'],
	extract_deadlines: [true, 'processing_steps'],
	processing_location: ['local', 'quality'],
	multi_pass_summarization: [false, 'quality'],
	cross_validate_action_points: [false, 'quality'],
	min_confidence_threshold: [0.7, 'quality'],
	anonymization_level: ['none', 'anonymization', 'level'],
	anonymize_names: [true, 'anonymization'],
	anonymize_companies: [false, 'anonymization'],
	anonymize_emails: [true, 'anonymization'],
	anonymize_phone_numbers: [true, 'anonymization'],
	anonymize_locations: [false, 'anonymization'],
	preserve_roles: [true, 'anonymization'],
	temperature: [0.7],
	include_timestamps: [true, 'output'],
	group_by_topic: [true, 'output'],
	use_thematic_sections: [true, 'output']
} satisfies Record<string, Field>;

/** All that a template decides about a new recording. */
const all = {
	...adjustable,
	anonymize_organizations: [false, 'anonymization'],
	anonymize_dates: [false, 'anonymization'],
	anonymize_financial_info: [false, 'anonymization'],
	custom_anonymization_patterns: ['', 'anonymization', 'custom_patterns'],
	summary_model: ['', 'ai_models'],
	action_points_model: ['', 'ai_models'],
	temperature: [0.7, 'ai_models'],
	max_tokens: [4096, 'ai_models'],
	primary_format: ['markdown', 'output'],
	include_speaker_labels: [true, 'output'],
	meeting_type: ['general']
} satisfies Record<string, Field>;

type Widened<Value> = Value extends boolean ? boolean : Value extends number ? number : string;
type Values<Fields extends Record<string, Field>> = {
	[Name in keyof Fields]: Widened<Fields[Name][0]>;
};

/** How a recording is processed again. */
export type ProcessingSettings = Values<typeof adjustable>;

/** How a new recording is processed. */
export type UploadSettings = Values<typeof all>;

/** What the backend uses where a template names no model. */
export type ModelDefaults = Partial<
	Pick<UploadSettings, 'summary_model' | 'action_points_model' | 'temperature' | 'max_tokens'>
>;

type Config = NonNullable<ProcessingTemplate['config']>;

const valuesOf = (fields: Record<string, Field>, value: (name: string, field: Field) => unknown) =>
	Object.fromEntries(Object.entries(fields).map(([name, field]) => [name, value(name, field)]));

/** What a template makes of the settings; without one they have their usual values. */
export const settingsOf = (config: Config = {}) =>
	valuesOf(
		adjustable,
		(name, [usual, section, key = name]) => (section && config[section]?.[key]) ?? usual
	) as ProcessingSettings;

/** The same for a new recording. */
export const uploadSettingsOf = (config: Config = {}, models: ModelDefaults = {}) =>
	valuesOf(all, (name, [usual, section, key = name]) => {
		if (!section) return config.meeting_type ?? usual;
		return config[section]?.[key] ?? models[name as keyof ModelDefaults] ?? usual;
	}) as UploadSettings;

/** Settings that an upload calls by another name; the backend has no place for those without one. */
const sentNames: Partial<Record<keyof UploadSettings, string | null>> = {
	follow_up_questions: 'generate_follow_up_questions',
	anonymization_level: 'level',
	anonymize_companies: null,
	preserve_roles: null
};

/** The settings in the sections that an upload sends. */
export function buildProcessingConfig(settings: UploadSettings) {
	const { meeting_type, ...others } = settings;
	const sections: Partial<Record<Section, Record<string, unknown>>> = {};
	for (const [name, value] of Object.entries(others) as [keyof typeof others, unknown][]) {
		const [, section] = all[name];
		const sentName = sentNames[name] === undefined ? name : sentNames[name];
		if (sentName) (sections[section] ??= {})[sentName] = value;
	}
	return { ...sections, meeting_type };
}
