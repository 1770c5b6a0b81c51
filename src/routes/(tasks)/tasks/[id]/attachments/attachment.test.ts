import { expect, test } from 'vitest';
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
