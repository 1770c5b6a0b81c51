import { Hono } from 'hono';
import { links } from './links.ts';
import { profile } from './profile.ts';
import { security } from './security.ts';
import { sessions, type Signed } from './sessions.ts';
import { tryOut } from './try-out.ts';
import { users } from './users.ts';

/** Who may come in, how they get there, and what they keep about themselves. */
export const accounts = new Hono<Signed>()
	.route('/', sessions)
	.route('/', links)
	.route('/', users)
	.route('/', profile)
	.route('/', security)
	.route('/', tryOut);
