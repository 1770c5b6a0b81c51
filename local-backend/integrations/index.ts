import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';

/** Calendars and code hosts that an account is connected to. */
export const integrations = new Hono<Signed>();
