export type Point = { x: number; y: number };
export type Size = { width: number; height: number };
/** The part of the screen that a floating call may lie in */
export type Bounds = { left: number; top: number; right: number; bottom: number };

export const DRAG_THRESHOLD_PX = 6;
export const PIP_MARGIN_PX = 12;
export const PIP_VIDEO_SIZE: Size = { width: 108, height: 192 };
export const PIP_AVATAR_SIZE: Size = { width: 64, height: 64 };

/** Whether a press has become a drag; less than that is a tap of a hand that isn't still. */
export const movedPastThreshold = (start: Point, now: Point, threshold = DRAG_THRESHOLD_PX) =>
	Math.hypot(now.x - start.x, now.y - start.y) > threshold;

const clamp = (value: number, low: number, high: number) => Math.max(low, Math.min(value, high));

export const clampToBounds = ({ x, y }: Point, size: Size, bounds: Bounds): Point => ({
	x: clamp(x, bounds.left, bounds.right - size.width),
	y: clamp(y, bounds.top, bounds.bottom - size.height)
});

export const defaultPipPosition = (size: Size, bounds: Bounds): Point =>
	clampToBounds({ x: bounds.right - size.width, y: bounds.bottom - size.height }, size, bounds);

/** Where a surface goes that changes its size: the corner it is nearest to stays where it is. */
export function keepPipCorner({ x, y }: Point, old: Size, size: Size, bounds: Bounds): Point {
	const isRight = x + old.width / 2 > (bounds.left + bounds.right) / 2;
	const isLow = y + old.height / 2 > (bounds.top + bounds.bottom) / 2;
	const kept = {
		x: isRight ? x + old.width - size.width : x,
		y: isLow ? y + old.height - size.height : y
	};
	return clampToBounds(kept, size, bounds);
}

type Screen = Size & { insetTop: number; insetBottom: number; navHeight: number };

export const pipBounds = (screen: Screen): Bounds => ({
	left: PIP_MARGIN_PX,
	top: screen.insetTop + PIP_MARGIN_PX,
	right: Math.max(PIP_MARGIN_PX, screen.width - PIP_MARGIN_PX),
	bottom: Math.max(
		PIP_MARGIN_PX,
		screen.height - screen.insetBottom - screen.navHeight - PIP_MARGIN_PX
	)
});
