// @vitest-environment node
import { expect, test } from 'vitest';
import { backend } from '../app.ts';
import { freshPerson, signIn } from '../test-person.ts';

const base = '/api/v1/admin';

test('only operators get an answer', async () => {
	const person = await freshPerson();
	for (const [method, path] of [
		['GET', 'ai-config/providers'],
		['GET', 'ai-config/use-cases'],
		['POST', 'ai-config/validate'],
		['PUT', 'ai-config/use-cases/triage'],
		['GET', 'ai-logs'],
		['GET', 'ai-logs/1'],
		['POST', 'ai-logs/1/replay'],
		['GET', 'live-ops']
	] as const)
		expect([path, (await person.ask(method, `${base}/${path}`)).status]).toEqual([path, 403]);
});

test('a configuration is checked, and holds from the next call on', async () => {
	const operator = await freshPerson({ is_superuser: true });
	const { body } = await operator.ask('GET', `${base}/ai-config/use-cases`);
	const config = { ...body.use_cases.triage, kept: 'as it came' };
	const validate = async (changes: object) =>
		(
			await operator.ask('POST', `${base}/ai-config/validate`, {
				use_case: 'triage',
				config: { ...config, ...changes }
			})
		).body;
	for (const [changes, valid, warnings] of [
		[{ providers: ['nobody'] }, false, 0],
		[{ temperature: 2.1 }, false, 0],
		[{ temperature: null }, false, 0],
		[{ max_tokens: 5 }, true, 1],
		[{ max_tokens: null, temperature: 2 }, true, 0]
	] as const)
		expect(await validate(changes)).toMatchObject({ valid, warnings: { length: warnings } });

	const place = `${base}/ai-config/use-cases/triage`;
	expect((await operator.ask('PUT', place, { ...config, temperature: 3 })).status).toBe(422);
	await operator.ask('PUT', place, { ...config, providers: ['gemini'], model: 'own-model' });
	const changed = (await operator.ask('GET', `${base}/ai-config/use-cases`)).body;
	expect(changed.use_cases.triage).toMatchObject({ kept: 'as it came', model: 'own-model' });

	await operator.ask('POST', '/api/v1/triage', { message: 'What comes first?' });
	const logged = async (query: string) =>
		(await operator.ask('GET', `${base}/ai-logs?${query}`)).body.items;
	const [call] = await logged('model=own-model&success=true');
	expect(call).toMatchObject({ request_type: 'triage', provider: 'gemini', response_time: 1 });

	const replay = { model: 'fails-always', processing_location: null, temperature: 0.7 };
	const { body: failed } = await operator.ask('POST', `${base}/ai-logs/${call.id}/replay`, replay);
	expect(failed).toEqual({
		success: false,
		response: '',
		error: 'The model “fails-always” did not answer.'
	});
	expect(await logged('model=fails&success=false')).toHaveLength(1);
	expect((await operator.ask('GET', `${base}/ai-logs?days=366`)).status).toBe(422);
});

test('who is here shows with their page, without what its address hides', async () => {
	const operator = await freshPerson({ is_superuser: true });
	const { token } = await signIn(operator.username, operator.password);
	const answer = await backend.request(`${base}/live-ops`, {
		headers: {
			Authorization: `Bearer ${token}`,
			Referer: 'http://localhost/teams/accept-invitation?token=secret'
		}
	});
	const { online_users } = await answer.json();
	expect(online_users).toContainEqual(
		expect.objectContaining({ user_id: operator.id, last_path: '/teams/accept-invitation' })
	);
});
