import { apiClient } from '../api/json.ts';
import { toRecord } from './loose-record.ts';
import type { ProcessingTemplate } from './processing-template.ts';

export async function fetchProcessingTemplates(): Promise<ProcessingTemplate[]> {
	const answer = await apiClient.get('/api/v1/templates/processing-templates', {
		failure: ({ status }) => `HTTP ${status}`
	});
	const templates = Object.values(toRecord(toRecord(answer).templates)).map(toRecord);
	return templates
		.filter(({ id }) => typeof id === 'string')
		.map((template) => ({ ...template, name: template.name || template.id }) as ProcessingTemplate);
}
