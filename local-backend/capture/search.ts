import { searchable } from '../search.ts';
import { atomsOf } from './atoms.ts';

searchable((person) =>
	atomsOf(person)
		.filter((atom) => atom.status !== 'archived')
		.map(({ id, title, content, atom_type, status, created_at }) => ({
			id: `atom_${id}`,
			type: 'atom',
			title,
			content,
			metadata: { atom_type, status, created_at }
		}))
);
