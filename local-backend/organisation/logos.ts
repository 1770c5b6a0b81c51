import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { keepFile, readFile, Table, type StoredFile } from '../store.ts';
import type { TeamRow } from './teams.ts';

type Logo = { id: number; team_id: number; key: string; file: StoredFile };
const logos = new Table<Logo>('team_logos');

export function dropLogo(team: TeamRow) {
	for (const { id } of logos.list((logo) => logo.team_id === team.id)) logos.remove(id);
	team.logo_url = null;
	team.updated_at = new Date().toISOString();
}

export function keepLogo(team: TeamRow, bytes: Uint8Array, type: string) {
	dropLogo(team);
	const key = randomBytes(24).toString('base64url');
	logos.add({ team_id: team.id, key, file: keepFile(bytes, type) });
	team.logo_url = `/media/team-logos/${key}`;
}

export const logoFiles = new Hono<Signed>();

/** Pictures in a page ask without a sign-in: whoever knows the address may see it. */
logoFiles.get('/media/team-logos/:key', (c) => {
	const logo = logos.list(({ key }) => key === c.req.param('key'))[0];
	if (!logo) return c.body(null, 404);
	return c.body(readFile(logo.file), 200, {
		'Content-Type': logo.file.type,
		'Cache-Control': 'private, max-age=31536000, immutable',
		// A drawing can hold scripts, which would run as ours when it is opened by itself
		'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox",
		'X-Content-Type-Options': 'nosniff'
	});
});
