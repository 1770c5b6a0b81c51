import type { Attachment } from 'svelte/attachments';

const LONG_MS = 500;
/** A finger never lies quite still */
const SLACK_PX = 10;

/** Calls `onpress` when a finger rests on an element, which then hears of no click. */
export const longPress =
	(onpress: (x: number, y: number) => void): Attachment<HTMLElement> =>
	(element) => {
		let timer: ReturnType<typeof setTimeout> | undefined;
		let from = { x: 0, y: 0 };
		let isPressed = false;
		const forget = () => clearTimeout(timer);
		const stop = new AbortController();
		const on = <Name extends keyof HTMLElementEventMap>(
			name: Name,
			listener: (event: HTMLElementEventMap[Name]) => void
		) => element.addEventListener(name, listener, { signal: stop.signal });

		on('pointerdown', ({ pointerType, clientX: x, clientY: y }) => {
			forget();
			isPressed = false;
			if (pointerType !== 'touch') return;
			from = { x, y };
			timer = setTimeout(() => {
				isPressed = true;
				onpress(x, y);
			}, LONG_MS);
		});
		on('pointermove', ({ clientX, clientY }) => {
			if (Math.hypot(clientX - from.x, clientY - from.y) > SLACK_PX) forget();
		});
		for (const name of ['pointerup', 'pointercancel'] as const) on(name, forget);
		// Otherwise the focus and a click follow
		on('touchend', (event) => {
			if (isPressed) event.preventDefault();
		});
		return () => {
			forget();
			stop.abort();
		};
	};
