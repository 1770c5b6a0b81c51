import { expect, test } from 'vitest';
import {
	clampToBounds,
	defaultPipPosition,
	keepPipCorner,
	movedPastThreshold,
	PIP_AVATAR_SIZE,
	PIP_VIDEO_SIZE,
	pipBounds
} from './geometry.ts';

const bounds = pipBounds({ width: 390, height: 800, insetTop: 20, insetBottom: 30, navHeight: 60 });

test('a press becomes a drag beyond 6 px', () => {
	expect(movedPastThreshold({ x: 0, y: 0 }, { x: 6, y: 0 })).toBe(false);
	expect(movedPastThreshold({ x: 0, y: 0 }, { x: 5, y: 5 })).toBe(true);
});

test('a floating call keeps clear of the edges, the insets and the tab bar', () => {
	expect(bounds).toEqual({ left: 12, top: 32, right: 378, bottom: 698 });
	expect(defaultPipPosition(PIP_AVATAR_SIZE, bounds)).toEqual({ x: 314, y: 634 });
	expect(clampToBounds({ x: -50, y: 9000 }, PIP_VIDEO_SIZE, bounds)).toEqual({ x: 12, y: 506 });
	const tiny = pipBounds({ width: 50, height: 50, insetTop: 0, insetBottom: 0, navHeight: 60 });
	expect(defaultPipPosition(PIP_VIDEO_SIZE, tiny)).toEqual({ x: 12, y: 12 });
});

test.each([
	['bottom right', { x: 270, y: 506 }, { x: 314, y: 634 }],
	['top left', { x: 12, y: 32 }, { x: 12, y: 32 }]
])('a call that loses its picture in the %s corner stays there', (_, position, kept) => {
	expect(keepPipCorner(position, PIP_VIDEO_SIZE, PIP_AVATAR_SIZE, bounds)).toEqual(kept);
});
