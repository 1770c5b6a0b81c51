import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';

/** Chats with the assistant, what they mention, and the fund. */
export const assistant = new Hono<Signed>();
