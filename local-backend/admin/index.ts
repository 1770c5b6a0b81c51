import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { reviews } from './reviews/index.ts';

/** What operators and reviewers see. */
export const admin = new Hono<Signed>().route('/', reviews);
