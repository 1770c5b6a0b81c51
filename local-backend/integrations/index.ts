import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { calendarRoutes } from './calendars.ts';
import { consent } from './consent.ts';
import { github } from './github.ts';

/** Calendars and code hosts that an account is connected to. */
export const integrations = new Hono<Signed>()
	.route('/', github)
	.route('/', calendarRoutes)
	.route('/', consent);
