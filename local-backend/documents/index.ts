import { searchable } from '../search.ts';
import { documentTable, seesDocument } from './documents.ts';
import './samples.ts';

searchable((person) =>
	documentTable
		.list((document) => seesDocument(person, document))
		.map(({ id, title, description, content_markdown, created_at }) => ({
			id: `document_${id}`,
			type: 'document',
			title,
			content: [description, content_markdown].filter(Boolean).join('\n'),
			metadata: { created_at }
		}))
);
