import { beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '#lib/testing.ts';
import { writeDescription, writeTitle } from './written-text.svelte.ts';

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

/** Nothing is written by hand yet. */
const blank = () => ({ fields: { title: null, description: null } });

const settle = () => new Promise((resolve) => setTimeout(resolve));

test.each([
	['the answer', async () => 'Sync', 'Sync', ''],
	[
		'the name of the file after a failure',
		async () => Promise.reject(new Error('500')),
		'a.mp3',
		'Could not generate title, using fallback'
	]
])('a title is %s', async (_, write, text, error) => {
	const title = writeTitle(blank(), { fileName: 'a.mp3' }, write);
	expect(title.generating).toBe(true);
	await settle();
	expect([title.text, title.error, title.generating]).toEqual([text, error, false]);
});

test.each([
	['empty', async () => ''],
	['failed', async () => Promise.reject(new Error('500'))]
])('an %s description is asked for once, and once more for each wish', async (_, answer) => {
	const write = vi.fn(answer);
	const description = writeDescription(blank(), { summary: 'Long' }, write);
	await settle();
	await settle();
	expect(write).toHaveBeenCalledOnce();
	await description.generate();
	expect(write).toHaveBeenCalledTimes(2);
});

test('what is written by hand is safe from late answers', async () => {
	const first = deferred<string>();
	const second = deferred<string>();
	const answers = [first, second];
	const title = writeTitle(blank(), { fileName: 'a.mp3' }, () => answers.shift()!.promise);
	title.writeByHand();
	expect(title.generating).toBe(false);
	title.text = 'Mine';
	first.resolve('Late');
	await settle();
	expect(title.text).toBe('Mine');
	void title.generate();
	expect(title.text).toBe('');
	second.resolve('New');
	await settle();
	expect([title.text, title.mode]).toEqual(['New', 'ai']);
});
