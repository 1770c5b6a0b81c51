import { CheckedForm, type Schema } from '#lib/ui/forms/checked-form.svelte.ts';
import { passwordIssues } from '#lib/accounts/password-rules.ts';
import { completeSignup } from '#lib/accounts/requests.ts';
import { query } from '#lib/api/path.ts';
import { messageOf } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';

const empty = { first_name: '', last_name: '', username: '', password: '', confirm_password: '' };

const signupSchema: Schema<typeof empty> = {
	first_name: ({ first_name }) => !first_name && 'First name is required',
	last_name: ({ last_name }) => !last_name && 'Last name is required',
	username: ({ username }) => username.length < 3 && 'Username must be at least 3 characters',
	password: ({ password }) => passwordIssues(password)[0],
	confirm_password: ({ password, confirm_password }) =>
		confirm_password
			? confirm_password !== password && 'Passwords do not match'
			: 'Please confirm your password'
};

/** An invited person finishes the account that was begun for them. */
export class Signup {
	form: CheckedForm<typeof empty>;
	completing = $state(false);
	completionError = $state('');

	constructor(known: Partial<typeof empty>) {
		this.form = new CheckedForm(signupSchema, { ...empty, ...known });
	}

	/** The backend judges all but the confirmation, which only this page knows. */
	async submit(token: string) {
		if (this.completing) return;
		this.completionError = '';
		const { confirm_password, ...account } = this.form.values;
		if (confirm_password !== account.password) {
			this.form.check('confirm_password');
			return;
		}
		this.completing = true;
		try {
			await completeSignup({ token, ...account });
			console.log('[SIGNUP] Complete signup successful');
			// Another tab may have signed in since this page opened
			authStore.clearAuth();
			Object.assign(this.form.values, empty);
			// The used invitation must not come back with "Back"
			location.replace(`/login${query({ message: 'Account setup complete! Please log in.' })}`);
		} catch (failure) {
			console.error('[SIGNUP] Complete signup error:', failure);
			this.completionError = messageOf(failure, 'Failed to complete signup. Please try again.');
			this.form.check();
			this.completing = false;
		}
	}
}
