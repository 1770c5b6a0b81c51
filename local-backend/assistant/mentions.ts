import { Hono } from 'hono';
import type { EntityMention, MentionCandidate } from '../../src/lib/assistant/chat.ts';
import type { SearchResult } from '../../src/lib/search/search.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { limitOf } from '../request.ts';
import { ageOf, recordsFor } from '../search.ts';
import type { Person } from '../world.ts';

const kinds = ['contact', 'task', 'meeting', 'atom', 'decision', 'document'];

const mentionOf = ({ id, type, metadata }: SearchResult): EntityMention => ({
	id: Number(id.slice(type.length + 1)),
	type: metadata.atom_type === 'decision' ? 'decision' : type
});

/** A decision is an atom, under whichever name it was mentioned. */
const ownKind = (type: string) => (type === 'decision' ? 'atom' : type);

/** What is meant, as far as the person may see it. */
export function mentioned(person: Person, mentions: EntityMention[]): SearchResult[] {
	const records = mentions.length ? recordsFor(person) : [];
	return mentions.flatMap(
		({ id, type }) => records.find((record) => record.id === `${ownKind(type)}_${id}`) ?? []
	);
}

export const mentions = new Hono<Signed>();

/** What has a word that begins as typed, the latest first. */
mentions.get('/api/v1/chat/mentions/autocomplete', signedIn, (c) => {
	const typed = (c.req.query('q') ?? '').trim().toLowerCase();
	const found = recordsFor(c.get('person'))
		.filter(({ type, title }) => kinds.includes(type) && beginsIn(title, typed))
		.sort((a, b) => ageOf(a) - ageOf(b))
		.slice(0, limitOf(c, 10));
	return c.json(
		found.map((record): MentionCandidate => ({ ...mentionOf(record), label: record.title }))
	);
});

const beginsIn = (title: string, typed: string) =>
	title
		.toLowerCase()
		.split(/[^\p{L}\p{N}]+/u)
		.some((word) => word.startsWith(typed));
