import { failureText } from '#lib/accounts/failure-text.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { CaptureMode } from '#lib/capture/capture.ts';
import { local } from '#lib/storage.ts';
import { submitTryItOut, type TryOutAtom } from './requests.ts';

/** Read by the login page, which claims the capture for whoever signs in */
const TEMP_ID_KEY = 'quillora_temp_id';

/** The same recording can't do better when it is too long or says nothing. */
const isWorthRepeating = (failure: unknown) =>
	!(failure instanceof ApiError) || failure.status === 429 || failure.status >= 500;

/** A visitor says one thing and sees what comes of it, also after a look at another page. */
export class TryOut {
	mode = $state<CaptureMode | 'idle'>('idle');
	processing = $state(false);
	error = $state('');
	atoms = $state.raw<TryOutAtom[]>([]);
	tempId = $state('');
	latencyMs = $state(0);
	/** A recording that didn't get through; nobody should have to say it again */
	unsent = $state.raw<Blob>();
	#submit: typeof submitTryItOut;

	constructor(submit = submitTryItOut) {
		this.#submit = submit;
	}

	choose(mode: CaptureMode | 'idle') {
		this.mode = mode;
		this.error = '';
	}

	cancel() {
		this.choose('idle');
		this.unsent = undefined;
	}

	/** Answers whether it got through. */
	async submit(said: string | Blob): Promise<boolean> {
		if (this.processing) return false;
		this.processing = true;
		this.error = '';
		this.unsent = undefined;
		try {
			const { temp_id, atoms, latency_ms } = await this.#submit(said);
			if (temp_id) {
				this.tempId = temp_id;
				local.set(TEMP_ID_KEY, temp_id);
			}
			this.atoms = atoms ?? [];
			this.latencyMs = latency_ms ?? 0;
			this.mode = 'idle';
			return true;
		} catch (failure) {
			console.error('Upload error:', failure);
			this.error = failureText(failure, {}, 'Failed to process capture');
			if (said instanceof Blob && isWorthRepeating(failure)) this.unsent = said;
			return false;
		} finally {
			this.processing = false;
		}
	}

	/** What was said stays claimable: only the page forgets it. */
	startOver() {
		this.cancel();
		this.atoms = [];
		this.tempId = '';
		this.latencyMs = 0;
	}
}

export const tryOut = new TryOut();

// Whoever signs in finds the thought in their own list, and the next visitor none
authStore.onUserChange(() => {
	if (tryOut.atoms.length || tryOut.unsent) tryOut.startOver();
});
