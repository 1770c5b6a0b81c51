import { Hono } from 'hono';
import { notifications } from './notifications.ts';
import { sessions } from './sessions.ts';
import { users } from './users.ts';
import { addSamplePeople } from './world.ts';

/** Says that an answer is not the backend's: the page's own files come next. */
export const NOT_MINE = 'X-Not-Backend';

export const backend = new Hono({ strict: false });

backend.get('/health', (c) => c.json({ status: 'ok' }));

for (const subject of [sessions, users, notifications]) backend.route('/', subject);

backend.notFound((c) =>
	c.req.path.startsWith('/api/')
		? c.json({ detail: 'Not Found' }, 404)
		: c.body(null, 404, { [NOT_MINE]: '1' })
);

backend.onError((error, c) => {
	if (error instanceof SyntaxError) return c.json({ detail: 'The body is not valid JSON' }, 422);
	console.error(error);
	return c.json({ detail: 'Internal Server Error' }, 500);
});

addSamplePeople();
