import type { Attachment } from 'svelte/attachments';
import { focusable } from './lost-focus.ts';

const isReached = (part: Element) => (part as HTMLElement).tabIndex >= 0;

/**
 * For a box that may hold more than it shows. While it does and nothing in it takes the focus, it does
 * so itself, under this name unless it has one: keys can't scroll it otherwise.
 */
export const scrollable =
	(name: string): Attachment<HTMLElement> =>
	(box) => {
		const marks = Object.entries({
			tabindex: '0',
			'aria-label': name,
			// Without a role it can't have a name
			...(box.matches('div, pre') && { role: 'group' })
		}).filter(([mark]) => !box.hasAttribute(mark));

		const look = () => {
			const overflows = box.scrollHeight > box.clientHeight || box.scrollWidth > box.clientWidth;
			const isStop = overflows && ![...box.querySelectorAll(focusable)].some(isReached);
			for (const [mark, value] of marks)
				if (isStop) box.setAttribute(mark, value);
				else box.removeAttribute(mark);
		};
		const observer = new ResizeObserver(look);
		for (const part of [box, ...box.children]) observer.observe(part);
		return () => {
			observer.disconnect();
			for (const [mark] of marks) box.removeAttribute(mark);
		};
	};
