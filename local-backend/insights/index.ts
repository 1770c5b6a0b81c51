import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { actionLog } from '../action-log.ts';
import { cleanup } from './cleanup.ts';
import { decisions } from './decisions.ts';
import { digests } from './digests/digests.ts';
import './recipe-proposals.ts';
import { recipes } from './recipes.ts';
import './samples.ts';

/** Rules, tidying up, decisions, digests and figures. */
export const insights = new Hono<Signed>()
	.route('/', recipes)
	.route('/', cleanup)
	.route('/', decisions)
	.route('/', actionLog)
	.route('/', digests);
