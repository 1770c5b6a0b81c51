import { failureText } from '#lib/accounts/failure-text.ts';
import { passwordRequirementMessage } from '#lib/accounts/password-rules.ts';
import { resetPassword } from '#lib/accounts/requests.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';

/** A new password from a mailed link. */
export class PasswordReset {
	typed = $state('');
	confirmation = $state('');
	/** As it is checked and sent: a blank at either end is a slip, not a secret */
	newPassword = $derived(this.typed.trim());
	passwordError = $state('');
	confirmError = $state('');
	showErrors = $state(false);
	stage = $state<'form' | 'submitting' | 'success'>('form');
	error = $state('');
	expired = $state(false);
	#token: string;
	#send: typeof resetPassword;

	constructor(token: string, send = resetPassword) {
		this.#token = token;
		this.#send = send;
	}

	async submit() {
		if (this.stage !== 'form' || !this.#check()) return;
		this.stage = 'submitting';
		this.error = '';
		this.expired = false;
		try {
			await this.#send(this.#token, this.newPassword);
			// The login page lets nobody in who is still signed in, perhaps as somebody else
			authStore.clearAuth();
			this.stage = 'success';
		} catch (failure) {
			console.error('Password reset error:', failure);
			this.expired =
				failure instanceof ApiError && failure.status === 400 && /token/i.test(failure.message);
			this.error = this.expired
				? 'This reset link has expired or has already been used. Reset links work once and are valid for a limited time.'
				: failureText(
						failure,
						{ 429: 'Too many attempts. Please wait a minute and try again.' },
						'Failed to reset password. Please try again.'
					);
			this.stage = 'form';
		}
	}

	#check(): boolean {
		this.confirmError = '';
		this.passwordError = passwordRequirementMessage(this.newPassword) ?? '';
		if (this.passwordError) this.showErrors = true;
		else if (this.newPassword !== this.confirmation.trim())
			this.confirmError = 'Passwords do not match';
		return !this.passwordError && !this.confirmError;
	}
}
