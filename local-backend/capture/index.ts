import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { atoms } from './atoms.ts';
import { branches } from './branches.ts';
import { commits } from './commits.ts';
import { deliveries } from './deliveries.ts';
import { directions } from './directions.ts';
import { guide } from './guide.ts';
import { progress } from './progress.ts';
import { recordings } from './recordings.ts';
import './samples.ts';
import './search.ts';
import { timeline } from './timeline.ts';

/** Captures, the atoms made of them, and everything that can be done with an atom. */
export const capture: Hono<Signed> = new Hono<Signed>()
	.route('/', deliveries)
	.route('/', recordings)
	.route('/', atoms)
	.route('/', commits)
	.route('/', directions)
	.route('/', branches)
	.route('/', timeline)
	.route('/', guide)
	.route('/', progress);
