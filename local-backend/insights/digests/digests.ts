import { Hono } from 'hono';
import type { Digest, GenerationAnswer } from '../../../src/routes/(insights)/digests/digest.ts';
import { signedIn, type Signed } from '../../accounts/sessions.ts';
import { Tickets } from '../../accounts/tickets.ts';
import { answerFile } from '../../answer-file.ts';
import { dateOf, dayCounter } from '../../days.ts';
import { refuse } from '../../request.ts';
import { notify } from '../../shell/notifications.ts';
import { keepFile, later, type StoredFile } from '../../store.ts';
import { people, Table, type Person } from '../../world.ts';
import { speak } from './speech.ts';
import { tellWeek } from './week.ts';

type DigestRow = {
	id: number;
	user_id: number;
	/** The Monday it belongs to */
	week: string;
	sound: StoredFile;
	created_at: string;
};

const digestTable = new Table<DigestRow>('digests');

/**
 * Players send no sign-in, so the address itself lets them in. It names the sound and not the
 * digest: one that is renewed meanwhile plays on to its end.
 */
const passes = new Tickets<StoredFile>('digest');
const PASS_SECONDS = 12 * 3600;

const digestRecord = ({ week, sound, created_at }: DigestRow): Digest => ({
	filename: `week-of-${week}.wav`,
	url: `/api/v1/digests/sound/${passes.steady(sound, PASS_SECONDS)}`,
	created_at,
	// Nobody says when one was heard
	is_read: false
});

function mondayOf(person: Person): string {
	const today = dayCounter(person)(Date.now());
	// The first of all days was a Thursday
	return dateOf(today - ((today + 3) % 7));
}

const generate = later('speak a digest', async (id): Promise<GenerationAnswer> => {
	const person = people.get(id);
	const text = person && tellWeek(person);
	if (!text) return { status: 'skipped' };
	const sound = keepFile(await speak(text), 'audio/wav');
	const made = { sound, created_at: new Date().toISOString() };
	const week = mondayOf(person);
	const earlier = digestTable.list((digest) => digest.user_id === id && digest.week === week)[0];
	const digest = earlier
		? Object.assign(earlier, made)
		: digestTable.add({ user_id: id, week, ...made });
	notify(id, 'Your weekly audio digest is ready.', {
		related_entity_type: 'digest',
		related_entity_id: digest.id
	});
	return { status: 'generated' };
});

export const digests = new Hono<Signed>();

digests.get('/api/v1/digests', signedIn, (c) => {
	const { id } = c.get('person');
	const own = digestTable.list((digest) => digest.user_id === id);
	return c.json(own.reverse().map(digestRecord));
});

digests.post('/api/v1/digests/generate', signedIn, async (c) =>
	c.json(await generate(0, c.get('person').id))
);

digests.get('/api/v1/digests/sound/:pass', (c) =>
	answerFile(c, passes.valid(c.req.param('pass')) ?? refuse(403, 'This address is out of date'))
);
