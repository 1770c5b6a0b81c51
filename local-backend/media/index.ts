import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { mediaRoutes } from './media-routes.ts';
import { recordings } from './recordings.ts';
import { templateRoutes } from './templates.ts';
import { uploads } from './uploads.ts';

/** Recordings and notes: how they arrive, what is made of them, and how they are played. */
export const media: Hono<Signed> = new Hono<Signed>()
	.route('/', recordings)
	.route('/', templateRoutes)
	.route('/', uploads)
	.route('/', mediaRoutes);
