import { expect, test } from 'vitest';
import { isYouTubeUrl } from './youtube-url.ts';

test.each([
	['https://youtu.be/a1', true],
	['www.youtube.com/watch?v=a1', true],
	['m.youtube.com/watch?v=a1', true],
	['youtube/a1', true],
	[' https://youtu.be/a1', false],
	['https://YouTube.com/a1', false],
	['https://youtube.com/', false],
	['https://youtube.com.example.org/a1', false]
])('“%s” names a video: %s', (text, expected) => {
	expect(isYouTubeUrl(text)).toBe(expected);
});
