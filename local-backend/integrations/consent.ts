import { randomBytes } from 'node:crypto';
import { Hono, type Context } from 'hono';
import { html } from 'hono/html';
import type { Signed } from '../accounts/sessions.ts';
import { refuse } from '../request.ts';
import { Table, type Person } from '../world.ts';

/** What a provider's page asks about besides "Allow" and "Deny". */
type Question = {
	title: string;
	text: string;
	/** Boxes to tick, each with the value that it stands for */
	boxes: { value: string; label: string; ticked: boolean }[];
};

type Round = {
	id: number;
	user_id: number;
	/** What for, such as "google" */
	purpose: string;
	/** The app's own page that the answer goes to */
	back: string;
	state: string;
	question: Question;
	/** There once it was allowed */
	code: string | null;
	ticked: string[];
	/** More that the answer carries */
	extra: Record<string, string>;
};

const rounds = new Table<Round>('consents');

const token = () => randomBytes(16).toString('base64url');

/** The address of the page on which somebody allows it. */
export function askConsent(
	c: Context<Signed>,
	details: Pick<Round, 'purpose' | 'back' | 'question'> & Partial<Round>
): string {
	const { origin } = new URL(c.req.url);
	const state = token();
	const user_id = c.get('person').id;
	rounds.add({ user_id, state, code: null, ticked: [], extra: {}, ...details });
	return `${origin}/local/consent?state=${state}`;
}

/** Takes what somebody was sent back with, which works once, and answers the ticked boxes. */
export function takeConsent(
	person: Person,
	purpose: string,
	{ code, state }: { code?: string; state?: string }
): string[] {
	const round = rounds.list((one) => one.state === state)[0];
	if (!code || round?.code !== code || round.user_id !== person.id || round.purpose !== purpose)
		return refuse(400, 'This authorization is no longer valid.');
	rounds.remove(round.id);
	return round.ticked;
}

const page = (title: string, content: unknown) =>
	html`<!doctype html>
		<html lang="en">
			<head>
				<meta charset="utf-8" />
				<meta name="viewport" content="width=device-width" />
				<title>${title}</title>
				<style>
					:root {
						color-scheme: dark;
						font-family: system-ui, sans-serif;
					}
					main {
						max-width: 26rem;
						margin: 12vh auto;
						padding: 1rem;
						line-height: 1.5;
					}
					label {
						display: block;
						padding: 0.25rem 0;
					}
					button {
						margin: 1.5rem 0.5rem 0 0;
						padding: 0.5rem 1.25rem;
						font: inherit;
					}
				</style>
			</head>
			<body>
				<main>
					<h1>${title}</h1>
					${content}
				</main>
			</body>
		</html>`;

const ended = (c: Context) =>
	c.html(page('This request has ended', html`<p>Start again from Quillora’s settings.</p>`), 410);

const openRound = (state: unknown) => rounds.list((one) => one.state === state)[0];

/** Stands for the pages of the providers, which only ever lead back to the app. */
export const consent = new Hono<Signed>();

consent.get('/local/consent', (c) => {
	const round = openRound(c.req.query('state'));
	if (!round) return ended(c);
	const { title, text, boxes } = round.question;
	return c.html(
		page(
			title,
			html`<p>${text}</p>
				<form method="post">
					${boxes.map(
						({ value, label, ticked }) =>
							html`<label>
								<input type="checkbox" name="ticked" value="${value}" ${ticked ? 'checked' : ''} />
								${label}
							</label>`
					)}
					<button name="answer" value="allow">Allow</button>
					<button name="answer" value="deny">Deny</button>
				</form>
				<p><small>This page stands for the provider’s, which this machine can’t reach.</small></p>`
		)
	);
});

consent.post('/local/consent', async (c) => {
	const round = openRound(c.req.query('state'));
	if (!round) return ended(c);
	const form = await c.req.formData();
	const { state, back, extra } = round;
	if (form.get('answer') !== 'allow') {
		rounds.remove(round.id);
		return c.redirect(`${back}?${new URLSearchParams({ error: 'access_denied', state })}`, 303);
	}
	round.code = token();
	round.ticked = form.getAll('ticked').map(String);
	return c.redirect(`${back}?${new URLSearchParams({ code: round.code, state, ...extra })}`, 303);
});
