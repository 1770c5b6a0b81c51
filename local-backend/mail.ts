import { Hono } from 'hono';
import type { Signed } from './accounts/sessions.ts';

type Mail = { to: string; subject: string; link: string; text: string };

const sent: Mail[] = [];

/** No mail leaves this machine: the link goes to the console, and tests read it below. */
export function sendMail(to: string, subject: string, path: string, text = '') {
	const link = `http://localhost:${process.env.PORT || 4173}${path}`;
	sent.unshift({ to, subject, link, text });
	if (!process.env.VITEST) console.log(`\n  Mail to ${to}: ${subject}\n  ${link}\n`);
}

export const mail = new Hono<Signed>();

mail.get('/local/mail', (c) => {
	const address = c.req.query('to')?.toLowerCase();
	return c.json(sent.filter(({ to }) => to.toLowerCase() === address));
});
