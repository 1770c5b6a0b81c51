import { tick } from 'svelte';
import type { Attachment } from 'svelte/attachments';

/** So near the end somebody still counts as being there. */
const NEAR_PX = 40;

/** Scrolls a growing conversation along for those who are at its end, and for nobody else. */
export class EndFollower {
	#isThere: boolean;
	#list?: HTMLElement;

	constructor({ startsAtEnd = true } = {}) {
		this.#isThere = startsAtEnd;
	}

	/** For the list that scrolls, whose one child holds the content. */
	attach: Attachment<HTMLElement> = (list) => {
		this.#list = list;
		// The browser's own way isn't there in all, and not at the top
		list.style.overflowAnchor = 'none';
		let top = list.scrollTop;
		const note = () => {
			const rest = list.scrollHeight - list.clientHeight - list.scrollTop;
			// What has come since the last frame doesn't mean that somebody went up
			this.#isThere = rest < NEAR_PX || (this.#isThere && list.scrollTop >= top);
			top = list.scrollTop;
		};
		const observer = new ResizeObserver(() => {
			if (this.#isThere) this.follow();
		});
		observer.observe(list);
		observer.observe(list.firstElementChild!);
		list.addEventListener('scroll', note, { passive: true });
		return () => {
			observer.disconnect();
			list.removeEventListener('scroll', note);
		};
	};

	/** Goes to the end and stays there. */
	follow = () => {
		this.#isThere = true;
		this.#list?.scrollTo({ top: this.#list.scrollHeight, behavior: 'instant' });
	};

	/** Called before something is put above what is being read. */
	async keepView() {
		const list = this.#list;
		if (!list) return;
		const rest = list.scrollHeight - list.scrollTop;
		await tick();
		list.scrollTop = list.scrollHeight - rest;
	}
}
