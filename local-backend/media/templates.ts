import { Hono } from 'hono';
import type { ProcessingTemplate } from '../../src/lib/meetings/processing-template.ts';
import type { UsedProcessingConfig } from '../../src/lib/meetings/media-status.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import type { MediaRow } from './media.ts';

const templates: ProcessingTemplate[] = [
	{
		id: 'standard_meeting',
		name: 'Standard Meeting',
		description: 'Complete meeting analysis with action points',
		icon: '📋',
		recommended: true,
		processing_time: 'A few seconds',
		features: { action_points: true, meeting_minutes: false },
		config: { meeting_type: 'general' }
	},
	{
		id: 'basic',
		name: 'Basic Processing',
		description: 'Fast transcription and basic summary only',
		icon: '⚡',
		processing_time: 'A few seconds',
		features: { action_points: false, meeting_minutes: false },
		config: {
			processing_steps: { action_points: false, key_decisions: false, extract_deadlines: false },
			meeting_type: 'general'
		}
	},
	{
		id: 'gold_standard',
		name: 'Gold Standard Meeting',
		description: 'Comprehensive analysis with all advanced features',
		icon: '🏅',
		processing_time: 'A few seconds',
		features: { action_points: true, meeting_minutes: true },
		config: {
			processing_steps: { create_meeting_minutes: true, generate_follow_up_questions: true },
			quality: {
				multi_pass_summarization: true,
				cross_validate_action_points: true,
				min_confidence_threshold: 0.8
			},
			meeting_type: 'general'
		}
	},
	{
		id: 'interview',
		name: 'Interview',
		description: 'Who said what, without action points',
		icon: '🎤',
		processing_time: 'A few seconds',
		features: { action_points: false, meeting_minutes: false },
		config: { processing_steps: { action_points: false }, meeting_type: 'interview' }
	},
	{
		id: 'standup',
		name: 'Standup',
		description: 'Short updates and who does what next',
		icon: '☀️',
		processing_time: 'A few seconds',
		features: { action_points: true, meeting_minutes: false },
		config: { processing_steps: { key_decisions: false }, meeting_type: 'standup' }
	},
	{
		id: 'confidential',
		name: 'Confidential',
		description: 'Names, addresses and numbers are replaced before anything is written',
		icon: '🔒',
		processing_time: 'A few seconds',
		features: { action_points: true, meeting_minutes: false },
		config: {
			quality: { processing_location: 'local' },
			anonymization: {
				level: 'full',
				anonymize_names: true,
				anonymize_emails: true,
				anonymize_phone_numbers: true,
				anonymize_companies: true,
				anonymize_locations: true,
				anonymize_organizations: true,
				anonymize_dates: false,
				anonymize_financial_info: true,
				custom_patterns: ''
			},
			output: { primary_format: 'markdown' },
			meeting_type: 'general'
		}
	},
	{
		id: 'transcription_only',
		name: 'Transcription Only',
		description: 'The words and nothing else',
		icon: '📝',
		processing_time: 'A few seconds',
		features: { action_points: false, meeting_minutes: false },
		config: {
			processing_steps: { summarization: false, action_points: false, key_decisions: false },
			meeting_type: 'general'
		}
	}
];

/** Some callers know the usual template by its older name. */
export const templateNamed = (id: string) =>
	templates.find((template) => template.id === id) ?? templates[0]!;

type Section = 'processing_steps' | 'quality' | 'anonymization' | 'ai_models' | 'output';

/** Each setting: its section, its name in a template where that is another, and its usual value. */
const settings = {
	transcription: ['processing_steps', true],
	summarization: ['processing_steps', true],
	action_points: ['processing_steps', true],
	key_decisions: ['processing_steps', true],
	meeting_minutes: ['processing_steps', false, 'create_meeting_minutes'],
	processing_location: ['quality', 'local'],
	anonymization_level: ['anonymization', 'none', 'level'],
	anonymize_names: ['anonymization', true],
	anonymize_emails: ['anonymization', true],
	anonymize_phone_numbers: ['anonymization', true],
	anonymize_companies: ['anonymization', false],
	anonymize_locations: ['anonymization', false],
	summary_model: ['ai_models', ''],
	include_timestamps: ['output', true],
	group_by_topic: ['output', true],
	primary_format: ['output', 'markdown']
} satisfies Record<string, [Section, string | boolean, string?]>;

type Settings = { [Name in keyof typeof settings]: (typeof settings)[Name][1] };

type Values = Record<string, unknown>;
const valuesIn = (config: Values, section: string) => (config[section] ?? {}) as Values;

/** What was chosen for a recording: flat or in sections, over what its template says. */
export function settingsOf({ template_id, processing_config: chosen }: MediaRow): Settings {
	const template = (templateNamed(template_id).config ?? {}) as Values;
	const entries = Object.entries(settings).map(([name, [section, usual, other = name]]) => [
		name,
		valuesIn(chosen, section)[name] ??
			valuesIn(chosen, section)[other] ??
			chosen[name] ??
			valuesIn(template, section)[other] ??
			usual
	]);
	return Object.fromEntries(entries);
}

export function usedConfig(media: MediaRow): UsedProcessingConfig {
	const used = settingsOf(media);
	const template = templateNamed(media.template_id);
	return {
		meeting_type: String(media.processing_config.meeting_type ?? template.config?.meeting_type),
		processing_location: used.processing_location,
		output_format: used.primary_format,
		...(used.summary_model && { ai_models: { summary_model: used.summary_model } }),
		transcription_enabled: used.transcription,
		summarization_enabled: used.summarization,
		action_points_enabled: used.action_points,
		include_timestamps: used.include_timestamps,
		group_by_topic: used.group_by_topic,
		anonymization_enabled: used.anonymization_level !== 'none',
		anonymization_level: used.anonymization_level,
		anonymize_names: used.anonymize_names,
		anonymize_emails: used.anonymize_emails,
		anonymize_phone_numbers: used.anonymize_phone_numbers,
		anonymize_companies: used.anonymize_companies,
		anonymize_locations: used.anonymize_locations
	};
}

export const templateRoutes = new Hono<Signed>();

templateRoutes.get('/api/v1/templates/processing-templates', signedIn, (c) =>
	c.json({ templates: Object.fromEntries(templates.map((template) => [template.id, template])) })
);

templateRoutes.get('/api/v1/templates/config-options', signedIn, (c) =>
	c.json({
		anonymization_levels: ['none', 'partial', 'full'],
		meeting_types: ['general', 'interview', 'standup'],
		processing_locations: ['local', 'cloud'],
		default_ai_models: {
			summary_model: 'plain-rules',
			action_points_model: 'plain-rules',
			key_decisions_model: 'plain-rules',
			meeting_minutes_model: 'plain-rules',
			temperature: 0.7,
			max_tokens: 4096
		}
	})
);
