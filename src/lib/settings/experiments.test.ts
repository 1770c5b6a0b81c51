import { afterEach, expect, test, vi } from 'vitest';
import { dismissExperiment, findExperimentToOffer } from './experiments.ts';

afterEach(() => vi.unstubAllGlobals());

test('offered is what was neither tried nor turned down', async () => {
	const experiments = [
		{ id: 'on', enabled: true, user_set: false },
		{ id: 'tried', enabled: false, user_set: true },
		{ id: 'fresh', enabled: false, user_set: false },
		{ id: 'next', enabled: false, user_set: false }
	];
	vi.stubGlobal('fetch', async () => Response.json({ experiments }));
	localStorage.setItem('ql_dismissed_experiments', '{damaged');
	expect((await findExperimentToOffer())?.id).toBe('fresh');
	dismissExperiment('fresh');
	expect(localStorage.getItem('ql_dismissed_experiments')).toBe('["fresh"]');
	expect((await findExperimentToOffer())?.id).toBe('next');
});
