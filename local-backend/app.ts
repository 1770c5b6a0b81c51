import { Hono } from 'hono';
import { accounts } from './accounts/index.ts';
import type { Signed } from './accounts/sessions.ts';
import { calls } from './calls/index.ts';
import { admin } from './admin/index.ts';
import { notePresence } from './admin/presence.ts';
import { agents } from './agents/index.ts';
import { assistant } from './assistant/index.ts';
import { capture } from './capture/index.ts';
import { documents } from './documents/index.ts';
import { insights } from './insights/index.ts';
import { integrations } from './integrations/index.ts';
import { mail } from './mail.ts';
import { media } from './media/index.ts';
import { meetings } from './meetings/index.ts';
import { organisation } from './organisation/index.ts';
import { Refusal } from './request.ts';
import { search } from './search.ts';
import { shell } from './shell/index.ts';
import { resumeWork, save } from './store.ts';
import { tasks } from './tasks/index.ts';
import { addSamplePeople } from './world.ts';

/** Says that an answer is not the backend's: the page's own files come next. */
export const NOT_MINE = 'X-Not-Backend';

export const backend = new Hono<Signed>({ strict: false });

for (const path of ['/health', '/api/v1/health'])
	backend.get(path, (c) => c.json({ status: 'ok' }));

// Nobody is told "done" before it is kept
backend.use(async (_c, next) => {
	await next();
	save();
});

backend.use(notePresence);

const subjects = [
	accounts,
	organisation,
	calls,
	media,
	meetings,
	tasks,
	documents,
	capture,
	agents,
	assistant,
	insights,
	integrations,
	admin,
	shell,
	search,
	mail
];
for (const subject of subjects) backend.route('/', subject);

backend.notFound((c) =>
	c.req.path.startsWith('/api/')
		? c.json({ detail: 'Not Found' }, 404)
		: c.body(null, 404, { [NOT_MINE]: '1' })
);

backend.onError((error, c) => {
	if (error instanceof Refusal) return c.json({ detail: error.detail }, error.status);
	console.error(error);
	return c.json({ detail: 'Internal Server Error' }, 500);
});

addSamplePeople();
resumeWork();
