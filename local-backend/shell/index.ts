import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { feedback } from './feedback.ts';
import { notifications } from './notifications.ts';
import { push } from './push.ts';

/** What stands around every page. */
export const shell = new Hono<Signed>()
	.route('/', notifications)
	.route('/', feedback)
	.route('/', push);
