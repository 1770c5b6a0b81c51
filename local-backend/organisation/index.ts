import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { contacts } from './contacts.ts';
import { invitations } from './invitations.ts';
import { logoFiles } from './logos.ts';
import { people } from './people.ts';
import { projects } from './project-routes.ts';
import { teams } from './team-routes.ts';

/** People and contacts, the teams they form, and the projects that they share. */
export const organisation: Hono<Signed> = new Hono<Signed>()
	.route('/', contacts)
	.route('/', people)
	.route('/', teams)
	.route('/', logoFiles)
	.route('/', invitations)
	.route('/', projects);
