import { beforeEach, expect, test, vi } from 'vitest';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
const { authStore } = await import('../../../auth/auth-state.svelte.ts');
const { tokenFor } = await import('../../../testing.ts');
const { toastStore } = await import('../../../ui/messages/toasts.svelte.ts');
const { uploadSettingsOf } = await import('../../processing-settings.ts');
const { FileImport, importInHand } = await import('./file-import.svelte.ts');

beforeEach(() => {
	localStorage.clear();
	vi.spyOn(console, 'error').mockImplementation(() => {});
});

const fileNamed = (name: string, size = 10) => ({ name, size }) as File;

/** An import whose files arrive, except for those that are refused. */
function startImport(...names: string[]) {
	const refused = new Set<string>();
	const sent: URLSearchParams[] = [];
	const pages: string[] = [];
	const progress: string[] = [];
	const renamed: unknown[] = [];
	const choices = {
		place: { meeting_type: 'team', team_id: '4' },
		tags: { client: ['acme ', 'acme'], labels: ['a', 'b'] },
		template: '',
		settings: uploadSettingsOf()
	};
	const list = new FileImport(() => choices, {
		askServer: async () => !refused.has('all'),
		upload: async ({ file, uploadUrl }, { onProgress }) => {
			sent.push(new URL(uploadUrl, 'http://localhost').searchParams);
			const { name, size } = file as File;
			if (refused.has(name)) throw new Error('Chunk upload failed after 3 attempts');
			onProgress?.({ uploadedBytes: size, percentage: 100, currentChunk: 1, totalChunks: 1 });
			progress.push(`${list.progress} ${list.progressText}`);
			return { meeting_id: sent.length, document_id: 70 + sent.length };
		},
		rename: async (...change) => renamed.push(change),
		open: async (page) => pages.push(page),
		now: () => 100 * (sent.length + 1)
	});
	list.add(names.map((name) => fileNamed(name)));
	const upload = (title = 'Weekly', description = '', labels = '') =>
		list.upload({ title, description, labels });
	return { list, refused, sent, pages, progress, renamed, upload };
}

test('a file brings along what was chosen, and opens its meeting', async () => {
	const { sent, pages, upload } = startImport('call.mp3');
	await upload('Weekly', '', 'b, a\nb |');
	const { processing_config, ...others } = Object.fromEntries(sent[0]!);
	expect(others).toEqual({
		filename: '100_call.mp3',
		title: 'Weekly',
		description: '',
		language: 'auto',
		template_id: 'standard',
		meeting_type: 'team',
		team_id: '4',
		labels: '["b","a"]',
		meeting_tags: '{"client":["acme"]}',
		tags: '{"client":["acme ","acme"],"labels":["a","b"]}'
	});
	expect(JSON.parse(processing_config!).processing_steps.transcription).toBe(true);
	expect([pages, localStorage.getItem('lastDocumentId')]).toEqual([['/meeting/1'], '71']);
});

test('of several files only the refused one stays, and keeps the title it would have had', async () => {
	const { list, refused, sent, pages, progress, upload } = startImport('a.mp3', 'b.mp3', 'c.mp3');
	refused.add('b.mp3');
	await upload();
	expect(list.run.error).toBe(
		'2 file(s) uploaded. 1 failed:\nb.mp3: Chunk upload failed after 3 attempts'
	);
	expect(progress).toEqual([
		'33 Uploading file 1/3: a.mp3 (1/1 chunks)',
		'100 Uploading file 3/3: c.mp3 (1/1 chunks)'
	]);
	expect([pages, list.run.uploading, list.files.length]).toEqual([[], false, 1]);

	refused.clear();
	await upload();
	expect(sent.map((query) => query.get('title'))).toEqual([
		'Weekly - a',
		'Weekly - b',
		'Weekly - c',
		'Weekly - b'
	]);
	// The backend may have it already, and only its answer got lost
	expect(sent[3]!.get('filename')).toBe(sent[1]!.get('filename'));
	expect(pages).toEqual(['/meeting/4']);
});

test('several files that arrive lead to the timeline', async () => {
	const { pages, sent, upload } = startImport('Call.mp3', '.mov');
	await upload();
	expect(sent.map((query) => query.get('title'))).toEqual(['Weekly - Call', 'Weekly 2']);
	expect(pages).toEqual(['/meetings/timeline']);
});

test('without a backend nothing is sent, and nothing is lost', async () => {
	const { list, refused, sent, upload } = startImport('a.mp3');
	refused.add('all');
	await upload();
	expect(list.run.error).toBe(
		'Server is not available. Please check your connection or contact support.'
	);
	expect([sent, list.files.length]).toEqual([[], 1]);
});

test.each([
	['exactly 10 GiB', 10 * 1024 ** 3, 1, ''],
	['a byte more', 10 * 1024 ** 3 + 1, 0, '“a.mp3” is larger than 10GB and was left out.'],
	['nothing', 0, 0, '“a.mp3” is empty and was left out.']
])('a file of %s', (_, size, added, error) => {
	const { list } = startImport();
	list.add([fileNamed('a.mp3', size)]);
	expect([list.files.length, list.run.error]).toEqual([added, error]);
});

test('a title that was changed after a failure is given to the meeting, not to another one', async () => {
	const { refused, sent, renamed, upload } = startImport('a.mp3');
	refused.add('a.mp3');
	await upload();
	refused.clear();
	await upload('Monthly', 'x'.repeat(9000));
	expect(sent[1]!.toString()).toBe(sent[0]!.toString());
	expect(renamed).toEqual([[2, { name: 'Monthly', description: 'x'.repeat(9000) }]]);
});

test('what was left goes on, and can be found until its user goes', async () => {
	const { list, refused, pages, upload } = startImport('a.mp3');
	const texts = () => toastStore.toasts.map(({ message, link }) => [message, link?.href]);
	authStore.signIn({ access_token: tokenFor('anna') });
	refused.add('a.mp3');
	const failing = upload();
	list.leave();
	expect(texts()).toEqual([
		['“a.mp3” is still on its way. Keep Quillora open.', '/new-meeting?source=import']
	]);
	await failing;
	expect(texts()[0]![0]).toMatch(/^“a.mp3” didn’t arrive/);
	expect(importInHand.current).toBe(list);

	refused.clear();
	list.run.comeBack();
	const arriving = upload();
	list.leave();
	await arriving;
	expect([pages, texts()]).toEqual([[], [['“a.mp3” has arrived.', '/meeting/2']]]);
	expect(importInHand.current).toBeUndefined();

	void upload();
	authStore.signIn({ access_token: tokenFor('bo') });
	expect(importInHand.current).toBeUndefined();
});
