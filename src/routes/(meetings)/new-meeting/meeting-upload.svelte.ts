import { goto } from '$app/navigation';
import { messageOf } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { beginHandOver, type UploadSource } from '#lib/meetings/intake/hand-over.ts';
import { uploadAsOne } from '#lib/meetings/intake/media-upload.ts';
import { toastStore } from '#lib/ui/toasts.svelte.ts';

/** An upload that ends on the page of what came of it, unless its user has gone elsewhere by then. */
export class MeetingUpload {
	/** Until the next page is there */
	uploading = $state(false);
	error = $state('');
	hasLeft = false;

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
		this.error = '';
		const { signInId } = authStore;
		beginHandOver(source);
		let page;
		try {
			page = await uploadAsOne(upload);
		} catch (failure) {
			console.error('Upload error:', failure);
			this.error = explain(failure);
			this.uploading = false;
			// Nobody else would say so
			if (this.hasLeft && signInId === authStore.signInId) toastStore.add(this.error, 'error');
			return;
		}
		if (!this.hasLeft) await this.#open(page);
	}

	/** The user has left: the upload goes on, but takes nobody anywhere. */
	leave = () => {
		this.hasLeft = true;
	};
}
