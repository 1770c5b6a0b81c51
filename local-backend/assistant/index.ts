import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { chatRoutes } from './chat-routes.ts';
import { fundRoutes } from './fund-routes.ts';
import { mentions } from './mentions.ts';
import './samples.ts';
import { sending } from './sending.ts';

/** Chats with the assistant, what they mention, and the fund. */
export const assistant: Hono<Signed> = new Hono<Signed>()
	.route('/', chatRoutes)
	.route('/', sending)
	.route('/', mentions)
	.route('/', fundRoutes);
