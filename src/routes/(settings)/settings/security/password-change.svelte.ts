import { failureText } from '#lib/accounts/failure-text.ts';
import { passwordRequirementMessage } from '#lib/accounts/password-rules.ts';
import { aside } from '#lib/api/aside.ts';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { validateStoredToken } from '#lib/auth/session-check.ts';
import { changePassword } from './requests.ts';

const WRONG_PASSWORD = 401;

async function isStillSignedIn(): Promise<boolean> {
	await aside(validateStoredToken(), undefined);
	return authStore.isAuthenticated;
}

export class PasswordChange {
	current = $state('');
	wanted = $state('');
	repeated = $state('');
	submitting = $state(false);
	/** Stands over the form */
	formError = $state('');
	/** Stands under the fields */
	fieldError = $state('');
	/** Once a rule was broken, unmet ones stay marked */
	showRuleErrors = $state(false);
	#change: typeof changePassword;
	#isSignedIn: () => Promise<boolean>;

	constructor(change = changePassword, isSignedIn = isStillSignedIn) {
		this.#change = change;
		this.#isSignedIn = isSignedIn;
	}

	validate(): boolean {
		this.formError = '';
		const unmet = passwordRequirementMessage(this.wanted);
		if (!this.current) this.fieldError = 'Enter your current password';
		else if (unmet) {
			this.fieldError = unmet;
			this.showRuleErrors = true;
		} else this.fieldError = this.wanted === this.repeated ? '' : 'New passwords do not match';
		return !this.fieldError;
	}

	/** Answers whether the password was changed. */
	async submit(): Promise<boolean> {
		if (this.submitting || !this.validate()) return false;
		this.submitting = true;
		try {
			await this.#change(this.current, this.wanted);
			return true;
		} catch (failure) {
			const refusal = failure instanceof ApiError && failure.status;
			// The change ends every sign-in, which tells when only its answer got lost
			if (failure instanceof ConnectionError && !(await this.#isSignedIn())) return true;
			if (refusal === WRONG_PASSWORD) {
				this.fieldError = 'Current password is incorrect';
				// Or the sign-in has ended meanwhile, and this leads to the login page
				void this.#isSignedIn();
			} else
				this.formError = failureText(
					failure,
					{ 429: 'Too many attempts. Please wait a minute and try again.' },
					'Could not change your password. Please try again.'
				);
			return false;
		} finally {
			this.submitting = false;
		}
	}
}
