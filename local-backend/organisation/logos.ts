import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { answerFile } from '../answer-file.ts';
import { Table, type StoredFile } from '../store.ts';
import type { TeamRow } from './teams.ts';

type Logo = { id: number; team_id: number; key: string; file: StoredFile };
const logos = new Table<Logo>('team_logos');

export function dropLogo(team: TeamRow) {
	for (const { id } of logos.list((logo) => logo.team_id === team.id)) logos.remove(id);
	team.logo_url = null;
	team.updated_at = new Date().toISOString();
}

export function keepLogo(team: TeamRow, file: StoredFile) {
	dropLogo(team);
	const key = randomBytes(24).toString('base64url');
	logos.add({ team_id: team.id, key, file });
	team.logo_url = `/media/team-logos/${key}`;
}

export const logoFiles = new Hono<Signed>();

/** Pictures in a page ask without a sign-in: whoever knows the address may see it. */
logoFiles.get('/media/team-logos/:key', (c) => {
	const logo = logos.list(({ key }) => key === c.req.param('key'))[0];
	if (!logo) return c.body(null, 404);
	c.header('Cache-Control', 'private, max-age=31536000, immutable');
	return answerFile(c, logo.file);
});
