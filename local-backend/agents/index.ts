import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import './actions.ts';
import { connections } from './connections.ts';
import { decisions } from './transactions.ts';

/** The agents and outside apps that act on somebody's behalf. */
export const agents = new Hono<Signed>().route('/', decisions).route('/', connections);
