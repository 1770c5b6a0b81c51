import { sampleProject } from '../organisation/projects.ts';
import { sampleTitle } from '../sample-titles.ts';
import { onNewOrganisation, onNewPerson, type Person } from '../world.ts';
import { addDocument } from './documents.ts';
import { addFolder } from './folders.ts';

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

function addOwnDocuments(person: Person) {
	const reading = addFolder(person, 'Reading');
	const talks = addFolder(person, 'Talks', reading.id);
	addFolder(person, 'Old drafts');
	addDocument(person, {
		title: 'A good evening',
		content_markdown: 'Left at five, cooked, and read forty pages.\n\nMore of that.',
		document_type: 'journal',
		created_at: daysAgo(2)
	});
	addDocument(person, {
		title: 'Names for the house plants',
		content_markdown:
			'- Gustav\n- Fern Gully\n- ~~Planty~~\n\n| Plant | Water |\n| --- | --- |\n| Gustav | weekly |',
		document_type: 'brainstorm',
		created_at: daysAgo(12)
	});
	addDocument(person, {
		title: 'Books on the night table',
		content_markdown: null,
		content: 'Two about trains, one about bread.',
		folder_id: reading.id,
		created_at: daysAgo(20)
	});
	addDocument(person, {
		title: 'Evening lecture',
		description: 'What was said in a recorded lecture',
		content_markdown: '> Plain words travel further.\n\nThe second half was about **maps**.',
		document_type: 'media',
		folder_id: talks.id,
		created_at: daysAgo(33)
	});
}

onNewPerson((person: Person & { documents?: number }) => {
	if (person.has_captured_before) addOwnDocuments(person);
	for (let i = 0; i < (person.documents ?? 0); i++)
		addDocument(person, {
			title: sampleTitle(i),
			content_markdown: `Notes on number ${i + 1}.`,
			document_type: ['note', 'journal', 'brainstorm'][i % 3],
			created_at: daysAgo(40 + i / 24)
		});
});
