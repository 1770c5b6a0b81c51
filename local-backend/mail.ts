/*
 * Keeps every mail in a table and, outside of Vitest, prints its link to the console. The route
 * lists the mails to one address, whatever its case, in reverse order of the table.
 */
import { Hono } from 'hono';
import type { Signed } from './accounts/sessions.ts';
import { Table } from './store.ts';

type Mail = { id: number; to: string; subject: string; path: string; text: string };

const sent = new Table<Mail>('mail');

const linkTo = (path: string) => `http://localhost:${process.env.PORT || 4173}${path}`;

/** No mail leaves this machine: the link goes to the console, and tests read it below. */
export function sendMail(to: string, subject: string, path: string, text = '') {
	sent.add({ to, subject, path, text });
	if (!process.env.VITEST) console.log(`\n  Mail to ${to}: ${subject}\n  ${linkTo(path)}\n`);
}

export const mail = new Hono<Signed>();

mail.get('/local/mail', (c) => {
	// Without "to" this is undefined, which matches no mail, so the answer is an empty list.
	const address = c.req.query('to')?.toLowerCase();
	const found = sent.list(({ to }) => to.toLowerCase() === address).reverse();
	return c.json(found.map(({ path, ...rest }) => ({ ...rest, link: linkTo(path) })));
});
