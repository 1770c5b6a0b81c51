import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { artifacts } from './artifacts.ts';
import { assistant } from './assistant.ts';
import { attachments } from './attachments.ts';
import { checklist } from './checklist.ts';
import { dailyLog } from './daily-log.ts';
import { dashboard } from './dashboard.ts';
import { drafts } from './drafts.ts';
import { flow } from './flow.ts';
import { reminders } from './reminders.ts';
import './samples.ts';
import './search.ts';
import { signals } from './signals.ts';
import { statistics } from './statistics.ts';
import { taskRoutes } from './task-routes.ts';
import { triage } from './triage.ts';

/** Tasks with all that belongs to one, and what is worked out from them for the day. */
export const tasks: Hono<Signed> = new Hono<Signed>()
	// Before the task of any other name
	.route('/', dashboard)
	.route('/', taskRoutes)
	.route('/', flow)
	.route('/', checklist)
	.route('/', attachments)
	.route('/', assistant)
	.route('/', drafts)
	.route('/', artifacts)
	.route('/', reminders)
	.route('/', statistics)
	.route('/', dailyLog)
	.route('/', signals)
	.route('/', triage);
