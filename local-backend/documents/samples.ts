import { sampleProject } from '../organisation/projects.ts';
import { onNewOrganisation } from '../world.ts';
import { addDocument } from './documents.ts';

const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 3600_000).toISOString();

onNewOrganisation((founder, colleagues) => {
	const project_id = sampleProject(founder).id;
	addDocument(founder, {
		title: 'What guests ask at the counter',
		description: 'Notes from one morning in the shop.',
		content_markdown:
			'# What guests ask at the counter\n\n- Is there oat milk?\n- Can I order cakes for Saturday?\n- Where may I park the bike?',
		project_id,
		created_at: daysAgo(7)
	});
	addDocument(colleagues[0] ?? founder, {
		title: 'Tone of voice',
		description: 'Short, warm, and never more than one exclamation mark.',
		content_markdown:
			'# Tone of voice\n\nWe write as we talk across the counter: short, warm, and to the point.',
		document_type: 'brainstorm',
		project_id,
		created_at: daysAgo(5)
	});
});
