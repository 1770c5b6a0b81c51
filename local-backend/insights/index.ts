import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { digests } from './digests/digests.ts';

/** Rules, tidying up, decisions, digests and figures. */
export const insights = new Hono<Signed>().route('/', digests);
