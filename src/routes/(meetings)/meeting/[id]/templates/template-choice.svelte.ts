import { messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { settingsOf, type ProcessingSettings } from '#lib/meetings/processing-settings.ts';
import { fetchProcessingTemplates } from '#lib/meetings/template-requests.ts';

/** A template for processing a recording, and the settings that somebody makes of it. */
export class TemplateChoice {
	settings: ProcessingSettings;
	#templateId = $state() as string;
	#templates;
	#overrides: Partial<ProcessingSettings>;

	/** The overrides are laid over the first template alone. */
	constructor(
		templateId: string,
		overrides: Partial<ProcessingSettings> = {},
		fetchTemplates = fetchProcessingTemplates
	) {
		this.#templateId = templateId;
		this.#overrides = overrides;
		this.settings = $state({ ...settingsOf(), ...overrides });
		this.#templates = new Latest(fetchTemplates);
	}

	get templates() {
		return this.#templates.data;
	}
	get error() {
		return this.#templates.error
			? messageOf(this.#templates.error, 'Failed to load templates')
			: '';
	}
	get template() {
		return this.templates?.find(({ id }) => id === this.#templateId);
	}

	get templateId() {
		return this.#templateId;
	}
	set templateId(id) {
		if (id === this.#templateId) return;
		this.#templateId = id;
		this.#apply();
	}

	async load(): Promise<void> {
		if (await this.#templates.load()) this.#apply(this.#overrides);
	}

	#apply(overrides = {}) {
		if (this.template) Object.assign(this.settings, settingsOf(this.template.config), overrides);
	}
}
