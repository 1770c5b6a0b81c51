import { goto } from '$app/navigation';
import type { User } from '#lib/auth/user.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import { local } from '#lib/storage.ts';
import { completeOnboarding, type Names } from './requests.ts';

const PROGRESS_KEY = 'onboarding_progress';
export const STEP_COUNT = 5;
/** How long a success shows before the wizard goes on by itself */
export const STEP_ADVANCE_DELAY_MS = 1500;

type OnboardingProgress = {
	/** Nobody resumes what somebody else began on the same device */
	user_id?: string | null;
	step: number;
	completed_steps: number[];
	userData: Names;
	demo_atom_id: string | null;
	demo_atom: Atom | null;
};

/** A new user's way from the welcome to a first task. */
export class Onboarding {
	step = $state(1);
	/** The first thought, whose suggestions the user can take */
	demoAtom = $state.raw<Atom | null>(null);
	#names = $state.raw<Names>();
	#userId: string | null;
	#user: () => User | null;
	#left = false;

	/** The record of the user may arrive later than the user. */
	constructor(userId: string | null, user: () => User | null) {
		this.#userId = userId;
		this.#user = user;
		this.#resume();
	}

	/** As given here, before that as the account has them */
	get userData(): Names {
		const { first_name = '', last_name = '' } = this.#user() ?? {};
		return this.#names ?? { first_name, last_name };
	}

	next() {
		this.#moveTo(this.step + 1);
	}

	back() {
		if (this.step > 1) this.#moveTo(this.step - 1);
	}

	named(names: Names) {
		this.#names = names;
		this.next();
	}

	/** The answer may take a while, and come when the user has already gone on. */
	captured([first]: Atom[]) {
		if (!first || this.#left) return;
		this.demoAtom = first;
		this.#moveTo(this.step === 3 ? 4 : this.step);
	}

	/** Kept before the success is shown: a reload meanwhile must not offer the same thought again. */
	committed() {
		this.#keep(this.step + 1);
	}

	async leave() {
		await this.#end('/');
	}

	/** Nobody waits for the backend here, whatever it answers. */
	async complete() {
		completeOnboarding().catch((error) =>
			console.error('[ONBOARDING] Error completing onboarding:', error)
		);
		await this.#end('/flow');
	}

	async #end(target: string) {
		this.#left = true;
		local.remove(PROGRESS_KEY);
		await goto(target);
	}

	#moveTo(step: number) {
		this.step = step;
		this.#keep(step);
	}

	#keep(step: number) {
		local.set(
			PROGRESS_KEY,
			JSON.stringify({
				user_id: this.#userId,
				step,
				completed_steps: Array.from({ length: step - 1 }, (_, i) => i + 1),
				userData: this.userData,
				demo_atom_id: this.demoAtom?.id ?? null,
				demo_atom: this.demoAtom
			} satisfies OnboardingProgress)
		);
	}

	#resume() {
		const stored = local.get(PROGRESS_KEY);
		if (!stored) return;
		try {
			const progress: Partial<OnboardingProgress> = JSON.parse(stored);
			if (String(progress.user_id) !== this.#userId) return;
			const { step = 1, userData, demo_atom } = progress;
			this.step = Math.min(Math.max(Math.trunc(step) || 1, 1), STEP_COUNT);
			if (userData) this.#names = { ...this.userData, ...userData };
			this.demoAtom = demo_atom ?? null;
			console.log('[ONBOARDING] Resuming from step', this.step);
		} catch (error) {
			console.error('[ONBOARDING] Error loading progress:', error);
		}
	}
}
