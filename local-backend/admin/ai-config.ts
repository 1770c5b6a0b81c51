import { Hono } from 'hono';
import * as v from 'valibot';
import type { AiConfigValidation, AiUseCaseConfig } from '../../src/lib/admin/ai-config.ts';
import { signedIn, superuser, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { configOf, configure, providers, useCases, type UseCase } from './ai-models.ts';

/** An answer below that breaks off in the middle of a sentence */
const FEW_TOKENS = 100;

const amount = v.nullable(v.pipe(v.number(), v.minValue(0)));

const config = v.looseObject({
	providers: v.array(v.string()),
	model: v.string(),
	temperature: v.nullable(v.number()),
	max_tokens: amount,
	expected_response_time: amount,
	prompt_template: v.string()
});

function validated(config: AiUseCaseConfig): Required<AiConfigValidation> {
	const { temperature, max_tokens } = config;
	const errors = config.providers
		.filter((type) => !providers.some((provider) => provider.type === type))
		.map((type) => `There is no provider “${type}”.`);
	if (temperature === null || temperature < 0 || temperature > 2)
		errors.push('The temperature has to lie between 0 and 2.');
	if (max_tokens !== null && !Number.isInteger(max_tokens))
		errors.push('The number of tokens has to be a whole one.');
	const warnings =
		max_tokens && max_tokens < FEW_TOKENS
			? [`With ${max_tokens} tokens, most answers will break off.`]
			: [];
	return { valid: !errors.length, errors, warnings };
}

const named = (name: string): UseCase =>
	useCases.find((useCase) => useCase === name) ?? refuse(404, 'No such use case');

export const aiConfig = new Hono<Signed>().basePath('/api/v1/admin/ai-config');

aiConfig.use(signedIn, superuser);

aiConfig.get('/providers', (c) => c.json({ providers }));

aiConfig.get('/use-cases', (c) =>
	c.json({ use_cases: Object.fromEntries(useCases.map((name) => [name, configOf(name)])) })
);

aiConfig.post('/validate', async (c) => {
	const sent = await bodyOf(c, v.object({ use_case: v.string(), config }));
	named(sent.use_case);
	return c.json(validated(sent.config));
});

aiConfig.put('/use-cases/:name', async (c) => {
	const name = named(c.req.param('name'));
	const sent = await bodyOf(c, config);
	const { errors } = validated(sent);
	if (errors.length) refuse(422, errors.join(' '));
	configure(name, sent);
	return c.json(sent);
});
