import { SvelteMap } from 'svelte/reactivity';
import type { TaskAttachment } from '#lib/tasks/workflow.ts';
import { fetchBytes, isImage } from './attachment.ts';

/** Addresses of pictures that only a request with the sign-in can read. */
export class Previews {
	#urls = new SvelteMap<number, string>();
	#released = false;

	of = ({ id }: TaskAttachment) => this.#urls.get(id);

	/** A picture that can't be read keeps its placeholder. */
	async load(attachment: TaskAttachment): Promise<void> {
		if (!isImage(attachment)) return;
		const bytes = await fetchBytes(attachment).catch(() => null);
		if (!bytes || this.#released) return;
		this.drop(attachment.id);
		// Opened in a tab of its own, a drawing or a page with a script in it would run as this app
		const isPicture = /^image\/(?!svg)/.test(bytes.type);
		const picture = isPicture ? bytes : bytes.slice(0, bytes.size, 'image/png');
		this.#urls.set(attachment.id, URL.createObjectURL(picture));
	}

	drop(id: number) {
		const url = this.#urls.get(id);
		if (url) URL.revokeObjectURL(url);
		this.#urls.delete(id);
	}

	clear() {
		for (const id of [...this.#urls.keys()]) this.drop(id);
	}

	/** For the end of their component. */
	release = () => {
		this.#released = true;
		this.clear();
	};
}
