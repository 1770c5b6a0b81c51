import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';

/** What operators and reviewers see. */
export const admin = new Hono<Signed>();
