import { expect, test } from 'vitest';
import type { TaskAttachment } from '#lib/tasks/workflow.ts';
import { deferred } from '#lib/testing.ts';
import { AttachmentList } from './attachment-list.svelte.ts';
import { isImage, sizeText } from './attachment.ts';

test.each([
	[undefined, ''],
	[0, ''],
	[1023, '1023 B'],
	[1536, '1.5 KB'],
	[10 * 1024, '10 KB'],
	[1024 ** 2, '1.0 MB'],
	[5000 * 1024 ** 3, '5000 GB']
])('%s bytes read "%s"', (bytes, text) => {
	expect(sizeText(bytes)).toBe(text);
});

test.each([
	[{ kind: 'file', content_type: 'image/png' }, false],
	[{ kind: 'image', content_type: 'text/plain' }, true],
	[{ content_type: 'image/png' }, true],
	[{ kind: '', content_type: 'text/plain' }, false],
	[{}, true]
])('%j is a picture: %s', (attachment, expected) => {
	expect(isImage(attachment)).toBe(expected);
});

test('a file that is uploaded before the list has come stays in it', async () => {
	const older = deferred<TaskAttachment[]>();
	const file = (id: number) => ({ id, url: '', kind: 'file' });
	const list = new AttachmentList({
		fetchAttachments: () => older.promise,
		uploadAttachment: async () => file(2)
	} as never);
	const loading = list.load(7);
	await list.upload([new File([], 'late.txt')]);
	older.resolve([file(1)]);
	await loading;
	expect(list.items.map(({ id }) => id)).toEqual([1, 2]);
});
