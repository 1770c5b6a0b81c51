import { apiClient } from '../api/json.ts';
import { toRecord } from './loose-record.ts';
import type { ProcessingTemplate } from './processing-template.ts';

export async function fetchProcessingTemplates(): Promise<ProcessingTemplate[]> {
	const answer = await apiClient.get('/api/v1/templates/processing-templates', {
		failure: ({ status }) => `HTTP ${status}`
	});
	return Object.values(toRecord(toRecord(answer).templates)) as ProcessingTemplate[];
}
