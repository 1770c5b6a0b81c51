import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { aiConfig } from './ai-config.ts';
import { aiLogs } from './ai-logs.ts';
import { liveOps } from './live-ops.ts';
import { reviews } from './reviews/index.ts';

/** What operators and reviewers see. */
export const admin = new Hono<Signed>()
	.route('/', aiConfig)
	.route('/', aiLogs)
	.route('/', liveOps)
	.route('/', reviews);
