import type { Attachment } from 'svelte/attachments';
import { movedPastThreshold, type Point } from './geometry.ts';

type Options = {
	onStart?: () => void;
	/** How far the pointer has come since the press */
	onMove?: (travel: Point) => void;
	/** The pointer was let go, also after a mere press */
	onEnd?: () => void;
	/** Where the drag ended; not after a mere press */
	onDrop?: (at: Point) => void;
};

const pointOf = (event: MouseEvent): Point => ({ x: event.clientX, y: event.clientY });

/** Tells a drag from a tap. The click that ends a drag is swallowed, so it opens nothing. */
export function draggable({ onStart, onMove, onEnd, onDrop }: Options): Attachment<HTMLElement> {
	return (element) => {
		let pointer: number | undefined;
		let start: Point = { x: 0, y: 0 };
		let moved = false;

		function press(event: PointerEvent) {
			if (event.button !== 0) return;
			pointer = event.pointerId;
			start = pointOf(event);
			moved = false;
			onStart?.();
		}

		function move(event: PointerEvent) {
			if (event.pointerId !== pointer) return;
			const at = pointOf(event);
			if (!moved) {
				if (!movedPastThreshold(start, at)) return;
				moved = true;
				element.setPointerCapture(event.pointerId);
			}
			event.preventDefault();
			onMove?.({ x: at.x - start.x, y: at.y - start.y });
		}

		function release(event: PointerEvent) {
			if (event.pointerId !== pointer) return;
			pointer = undefined;
			onEnd?.();
			if (moved) onDrop?.(pointOf(event));
		}

		function click(event: MouseEvent) {
			if (!moved) return;
			moved = false;
			event.preventDefault();
			event.stopImmediatePropagation();
		}

		const listening = new AbortController();
		const { signal } = listening;
		element.addEventListener('pointerdown', press, { signal });
		// A quick hand has left a small element before its first move is heard
		window.addEventListener('pointermove', move, { signal });
		window.addEventListener('pointerup', release, { signal });
		window.addEventListener('pointercancel', release, { signal });
		element.addEventListener('click', click, { signal, capture: true });
		return () => listening.abort();
	};
}
