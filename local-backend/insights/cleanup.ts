import { Hono } from 'hono';
import type { UndoAnswer } from '../../src/routes/(insights)/insights/cleanup/cleanup.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { refuse } from '../request.ts';
import { later } from '../store.ts';
import { people } from '../world.ts';
import { dashboardOf, logRecord, logsOf, ownLog, tidy, undo } from './tidying.ts';

const RUN_MS = 2000;

const tidyLater = later('tidy up', (id) => {
	const person = people.get(id);
	return person && tidy(person);
});

export const cleanup = new Hono<Signed>();

cleanup.get('/api/v1/cleanup/dashboard', signedIn, (c) => c.json(dashboardOf(c.get('person'))));

cleanup.get('/api/v1/cleanup/logs', signedIn, (c) => {
	const { domain, agent_name = '' } = c.req.query();
	const agent = agent_name.trim().toLowerCase();
	const found = logsOf(c.get('person'))
		.filter((entry) => !domain || entry.domain === domain)
		.filter((entry) => entry.agent_name.toLowerCase().includes(agent));
	return c.json(found.reverse().map(logRecord));
});

cleanup.post('/api/v1/cleanup/logs/:id/undo', signedIn, (c) => {
	const person = c.get('person');
	const entry = ownLog(person, c.req.param('id')) ?? refuse(404, 'No such change');
	undo(person, entry);
	return c.json<UndoAnswer>({ undone_at: entry.undone_at });
});

cleanup.post('/api/v1/cleanup/agents/run', signedIn, async (c) =>
	c.json(await tidyLater(RUN_MS, c.get('person').id))
);
