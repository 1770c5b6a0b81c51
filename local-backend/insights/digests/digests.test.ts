// @vitest-environment node
import { expect, test } from 'vitest';
import type { Digest } from '../../../src/routes/(insights)/digests/digest.ts';
import { backend } from '../../app.ts';
import { addAtom } from '../../capture/atoms.ts';
import { freshPerson } from '../../test-person.ts';
import { people } from '../../world.ts';
import { tellWeek } from './week.ts';

test('a week is told from what somebody captured, finished and has to do', async () => {
	const { id, ask } = await freshPerson({ first_name: 'Søren' });
	addAtom(people.get(id)!, { title: 'Water the plants' });
	const story = tellWeek(people.get(id)!)!;
	expect(story).toContain('Hello Søren.');
	expect(story).toMatch(/You captured \w+ thoughts\. Water the plants\. .* And \w+ more\./);
	expect(story).toContain('You finished one thing. Book the train to Aarhus');
	expect(story).toContain('Send the invoice for the spring menu, overdue.');
	expect(story).not.toContain('Renew the domain');

	addAtom(people.get(id)!, { title: 'Water the plants' });
	expect(tellWeek(people.get(id)!)).toMatch(/Water the plants\. Water the plants\./);
	await ask('POST', '/api/v1/cleanup/agents/run');
	expect(tellWeek(people.get(id)!)).not.toMatch(/Water the plants\. Water the plants\./);

	const tasks = (await ask('GET', '/api/v1/tasks')).body;
	const photographer = (tasks.tasks ?? tasks).find(({ title }: { title: string }) =>
		title.startsWith('Confirm')
	);
	await ask('PATCH', `/api/v1/tasks/${photographer.id}/toggle-completed`);
	expect(tellWeek(people.get(id)!)).toMatch(/You finished two things\. Confirm the photographer/);
});

test('a week has one digest, whose earlier sound plays on', async () => {
	const { ask } = await freshPerson();
	const generate = () => ask('POST', '/api/v1/digests/generate', {});
	const list = async () => (await ask('GET', '/api/v1/digests')).body as Digest[];
	expect(await list()).toEqual([]);
	expect((await generate()).body).toEqual({ status: 'generated' });
	const [first] = await list();
	const play = (url: string) => backend.request(url, { headers: { Range: 'bytes=0-3' } });
	const sound = await play(first!.url);
	expect([sound.status, await sound.text()]).toEqual([206, 'RIFF']);

	const { body: atoms } = await ask('GET', '/api/v1/atoms');
	await ask('DELETE', `/api/v1/atoms/${atoms[0].id}`);
	await generate();
	const renewed = await list();
	expect(renewed).toMatchObject([{ filename: first!.filename }]);
	expect(renewed[0]!.url).not.toBe(first!.url);
	expect((await play(first!.url)).status).toBe(206);
	expect((await play(`${first!.url}x`)).status).toBe(403);
	expect((await ask('GET', '/api/v1/notifications')).body[0]).toMatchObject({
		related_entity_type: 'digest'
	});
}, 20_000);

test('nothing to tell is no digest', async () => {
	const { ask } = await freshPerson({ has_captured_before: false });
	expect((await ask('POST', '/api/v1/digests/generate', {})).body).toEqual({ status: 'skipped' });
	expect((await ask('GET', '/api/v1/digests')).body).toEqual([]);
});
