import { goto } from '$app/navigation';
import { messageOf } from '../../api/refusal.ts';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { toastStore, type Toast } from '../../ui/messages/toasts.svelte.ts';
import { forgetUnsent } from '../../unsent-form.svelte.ts';
import { beginHandOver, UNSENT_CHOICES, type UploadSource } from './hand-over.ts';
import { uploadAsOne } from './media-upload.ts';

const ARRIVED_MS = 20_000;

/** Names an upload to somebody who is on another page. */
type Absence = { name: string; /** Where it can be seen */ back?: Toast['link'] };

/** An upload that ends on the page of what came of it, or in a toast that leads there. */
export class MeetingUpload {
	/** Until the next page is there */
	uploading = $state(false);
	error = $state('');

	#absence?: Absence;
	#isUnderWay = false;
	#signInId = 0;
	#toast = 0;
	#open;

	constructor(open: (page: string) => Promise<unknown> = goto) {
		this.#open = open;
	}

	/** `upload` answers the page to open. */
	async run(
		source: UploadSource,
		upload: (signal: AbortSignal) => Promise<string>,
		explain = (failure: unknown) => messageOf(failure, 'Upload failed')
	): Promise<void> {
		if (this.uploading) return;
		this.uploading = true;
		this.#isUnderWay = true;
		this.#signInId = authStore.signInId;
		this.error = '';
		beginHandOver(source);
		let page: string;
		try {
			page = await uploadAsOne(upload);
		} catch (failure) {
			console.error('Upload error:', failure);
			this.error = explain(failure);
			this.uploading = false;
			if (!this.#absence) return;
			const { name, back } = this.#absence;
			return this.#say(`${name} didn’t arrive. ${this.error}`, 'error', back);
		} finally {
			this.#isUnderWay = false;
		}
		if (this.#signInId === authStore.signInId) forgetUnsent(UNSENT_CHOICES);
		if (!this.#absence) return void (await this.#open(page));
		this.uploading = false;
		const link = { href: page, label: 'Open' };
		this.#say(`${this.#absence.name} has arrived.`, 'success', link, ARRIVED_MS);
	}

	/** Its page goes: the upload goes on, but takes nobody anywhere. */
	leave(absence: Absence) {
		this.#absence = absence;
		if (this.#isUnderWay)
			this.#say(`${absence.name} is still on its way. Keep Quillora open.`, 'info', absence.back);
	}

	/** Somebody looks at it again. */
	comeBack() {
		this.#absence = undefined;
		toastStore.remove(this.#toast);
	}

	#say(text: string, type: Toast['type'], link: Toast['link'], ms = 0) {
		toastStore.remove(this.#toast);
		if (this.#signInId !== authStore.signInId) return;
		this.#toast = toastStore.add(text, type, ms, link);
	}
}
