import { apiClient } from '#lib/api/json.ts';
import {
	uploadSettingsOf,
	type ModelDefaults,
	type UploadSettings
} from '#lib/meetings/processing-settings.ts';
import type { ProcessingTemplate } from '#lib/meetings/processing-template.ts';
import { fetchProcessingTemplates } from '#lib/meetings/template-requests.ts';

const NOTICE_MS = 3000;

/** What can be chosen when the backend doesn't say; it knows what they mean. */
const fallbackTemplates: ProcessingTemplate[] = [
	{
		id: 'standard',
		name: 'Standard Meeting',
		description: 'Complete meeting analysis with action points',
		recommended: true
	},
	{
		id: 'basic',
		name: 'Basic Processing',
		description: 'Fast transcription and basic summary only'
	},
	{
		id: 'gold_standard',
		name: 'Gold Standard Meeting',
		description: 'Comprehensive analysis with all advanced features'
	}
];

const USUAL_TEMPLATE = 'standard';

async function fetchModelDefaults(): Promise<ModelDefaults> {
	const options = await apiClient.get<{ default_ai_models?: ModelDefaults }>(
		'/api/v1/templates/config-options'
	);
	return options.default_ai_models ?? {};
}

/** Names the first steps that the settings switch on, and counts the others. */
export function enabledSteps(settings: UploadSettings): string {
	const steps = [
		settings.transcription && 'transcription',
		settings.summarization && 'summarization',
		settings.action_points && 'action points',
		settings.key_decisions && 'key decisions',
		settings.meeting_minutes && 'meeting minutes'
	].filter(Boolean);
	const [first = 'basic processing', second, ...others] = steps;
	if (!second) return first as string;
	return others.length ? `${first}, ${second} + ${others.length} more` : `${first} + ${second}`;
}

/** The template with which a new meeting is processed, and the settings that it makes. */
export class ProcessingChoice {
	templates = $state.raw<ProcessingTemplate[]>([]);
	loading = $state(true);
	error = $state('');
	settings = $state.raw(uploadSettingsOf());
	/** Says for a moment what the template has switched on */
	notice = $state('');

	#selected = $state('');
	#models: ModelDefaults = {};
	#noticeTimer?: ReturnType<typeof setTimeout>;
	#fetchTemplates;
	#fetchModels;

	constructor(fetchTemplates = fetchProcessingTemplates, fetchModels = fetchModelDefaults) {
		this.#fetchTemplates = fetchTemplates;
		this.#fetchModels = fetchModels;
	}

	get selected() {
		return this.#selected;
	}

	readonly template = $derived(this.templates.find(({ id }) => id === this.#selected));

	/** Never fails; without the backend's templates there are three of our own. */
	load = () => Promise.all([this.#loadTemplates(), this.#loadModels()]);

	/** A template without settings leaves them as they are. */
	select(id: string) {
		if (id === this.#selected) return;
		this.#selected = id;
		if (!this.template?.config) return;
		this.settings = uploadSettingsOf(this.template.config, this.#models);
		this.notice = `Configured for ${enabledSteps(this.settings)}`;
		clearTimeout(this.#noticeTimer);
		this.#noticeTimer = setTimeout(() => (this.notice = ''), NOTICE_MS);
	}

	async #loadTemplates() {
		this.loading = true;
		this.error = '';
		try {
			this.templates = await this.#fetchTemplates();
		} catch (error) {
			console.error('Error fetching templates:', error);
			this.error = 'Failed to load templates. Please try again.';
			this.templates = fallbackTemplates;
		}
		this.loading = false;
		const usual = this.templates.find(({ id }) => id === USUAL_TEMPLATE) ?? this.templates[0];
		const chosen = this.template ?? usual;
		// What was chosen among our own templates has settings by now
		this.#selected = '';
		if (chosen) this.select(chosen.id);
	}

	async #loadModels() {
		try {
			this.#models = await this.#fetchModels();
		} catch (error) {
			console.error('Error fetching config options:', error);
			return;
		}
		const { summary_model = '', action_points_model = '' } = this.#models;
		this.settings = {
			...this.settings,
			summary_model: this.settings.summary_model || summary_model,
			action_points_model: this.settings.action_points_model || action_points_model
		};
	}
}
