import { searchable } from '../search.ts';
import { seesProject } from '../organisation/projects.ts';
import { atomTable } from './atoms.ts';

searchable((person) =>
	atomTable
		.list((atom) => atom.user_id === person.id || seesProject(person, atom.project_id))
		.filter((atom) => atom.status !== 'archived')
		.map(({ id, title, content, atom_type, status, created_at }) => ({
			id: `atom_${id}`,
			type: 'atom',
			title,
			content,
			metadata: { atom_type, status, created_at }
		}))
);
