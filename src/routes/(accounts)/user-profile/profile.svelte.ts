import { CheckedForm, type Schema } from '#lib/ui/forms/checked-form.svelte.ts';
import { apiClient } from '#lib/api/json.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { User } from '#lib/auth/user.ts';
import { isEmailAddress } from '#lib/email-address.ts';

type Values = { first_name: string; last_name: string; email: string };

const profileSchema: Schema<Values> = {
	first_name: ({ first_name }) => !first_name && 'First name is required',
	last_name: ({ last_name }) => !last_name && 'Last name is required',
	email: ({ email }) => !isEmailAddress(email) && 'Must be a valid email address'
};

const saveProfile = (values: Values) => apiClient.put<User>('/api/v1/users/me', values);

/**
 * The signed-in person's own record, or an empty one when it could not be read. While it is undefined,
 * which is on its way, what the device knows of it is shown and can't be changed.
 */
export class Profile {
	form: CheckedForm<Values>;
	username: string;
	readonly loading: boolean;
	saving = $state(false);
	message = $state.raw<{ type: 'success' | 'error'; text: string } | null>(null);
	#known: boolean;
	#save: typeof saveProfile;

	constructor(user: User | null | undefined, save = saveProfile) {
		this.loading = user === undefined;
		this.#known = !!user;
		this.#save = save;
		const shown = this.loading ? authStore.user : user;
		this.username = shown?.username ?? '';
		const { first_name, last_name, email } = shown ?? {};
		this.form = new CheckedForm(profileSchema, {
			first_name: first_name ?? '',
			last_name: last_name ?? '',
			email: email ?? ''
		});
		if (this.loading) return;
		this.form.check();
		if (!user)
			this.message = {
				type: 'error',
				text: 'Your profile could not be loaded. Reload the page, or fill in all fields to save.'
			};
	}

	async save() {
		this.form.check();
		const values = { ...this.form.values };
		// Fields that were never filled from the record must not wipe it
		const complete = Object.values(values).every((value) => value.trim());
		if (this.saving || (!this.#known && !complete)) return;
		this.saving = true;
		this.message = null;
		const { signInId } = authStore;
		try {
			const { first_name, last_name, email } = await this.#save(values);
			this.#known = true;
			this.message = { type: 'success', text: 'Profile updated successfully' };
			if (authStore.user && signInId === authStore.signInId)
				authStore.setUser({ ...authStore.user, first_name, last_name, email });
		} catch (failure) {
			console.error('[USER_PROFILE] Failed to save profile:', failure);
			const aboutEmail = failure instanceof ApiError && /email/i.test(failure.message);
			this.message = {
				type: 'error',
				text: aboutEmail
					? 'This email is already in use or invalid'
					: 'An error occurred while updating your profile'
			};
		} finally {
			this.saving = false;
		}
	}
}
