import type { ProcessingTemplate } from './processing-template.ts';

type Section = 'processing_steps' | 'quality' | 'anonymization' | 'output';

/** Each setting: its usual value, the section of a template that may say otherwise, and its name there. */
const fields = {
	transcription: [true, 'processing_steps'],
	summarization: [true, 'processing_steps'],
	action_points: [true, 'processing_steps'],
	key_decisions: [true, 'processing_steps'],
	meeting_minutes: [false, 'processing_steps', 'create_meeting_minutes'],
	follow_up_questions: [false, 'processing_steps', 'generate_follow_up_questions'],
	smart_search_indexing: [true, 'processing_steps'],
	extract_deadlines: [true, 'processing_steps'],
	multi_pass_summarization: [false, 'quality'],
	cross_validate_action_points: [false, 'quality'],
	min_confidence_threshold: [0.7, 'quality'],
	temperature: [0.7],
	processing_location: ['local', 'quality'],
	anonymization_level: ['none', 'anonymization', 'level'],
	anonymize_names: [true, 'anonymization'],
	anonymize_companies: [false, 'anonymization'],
	anonymize_emails: [true, 'anonymization'],
	anonymize_phone_numbers: [true, 'anonymization'],
	anonymize_locations: [false, 'anonymization'],
	preserve_roles: [true, 'anonymization'],
	include_timestamps: [true, 'output'],
	use_thematic_sections: [true, 'output'],
	group_by_topic: [true, 'output']
} satisfies Record<string, [boolean | number | string, Section?, string?]>;

/** How a recording is processed. */
export type ProcessingSettings = {
	[Name in keyof typeof fields]: Widened<(typeof fields)[Name][0]>;
};

type Widened<Value> = Value extends boolean ? boolean : Value extends number ? number : string;

/** What a template makes of the settings; without one they have their usual values. */
export function settingsOf(config: ProcessingTemplate['config'] = {}): ProcessingSettings {
	const entries = Object.entries(fields).map(([name, [usual, section, key = name]]) => [
		name,
		(section && config[section]?.[key]) ?? usual
	]);
	return Object.fromEntries(entries);
}
