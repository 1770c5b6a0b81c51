import { apiClient } from '#lib/api/json.ts';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';

const sendAcceptance = (body: Record<string, string>) =>
	apiClient.post('/teams/accept-invitation', body);

/**
 * Somebody joins a team, with the account they have or with a new one. To be made together with its
 * component.
 */
export class Acceptance {
	/** Kept over a reload, which passwords never are */
	readonly form = new UnsentForm('unsent_account', { username: '', firstName: '', lastName: '' });
	password = $state('');
	confirmation = $state('');
	accepted = $state(false);
	#token: string;
	#send: typeof sendAcceptance;
	#unanswered = false;

	constructor(token: string, send = sendAcceptance) {
		this.#token = token;
		this.#send = send;
	}

	get submitting() {
		return this.form.saving.busy || this.accepted;
	}
	get error() {
		return this.form.saving.error;
	}

	accept = () => this.#submit({});

	async createAccount() {
		if (this.submitting) return;
		const { username, firstName, lastName } = this.form.fields;
		const { password } = this;
		const fault = this.#fault();
		if (fault) this.form.saving.fail(fault);
		else await this.#submit({ username, password, first_name: firstName, last_name: lastName });
	}

	#fault(): string | undefined {
		if (!this.form.fields.username || !this.password) return 'Username and password are required';
		if (this.password.length < 8) return 'Password must be at least 8 characters long';
		if (this.password !== this.confirmation) return 'Passwords do not match';
	}

	async #submit(account: Record<string, string>) {
		if (this.submitting) return;
		const joined = await this.form.send(() => this.#join({ token: this.#token, ...account }), {
			failure: 'Failed to accept invitation'
		});
		if (joined) this.accepted = true;
	}

	/** An invitation that is used up after a try without an answer was used by that try. */
	async #join(body: Record<string, string>): Promise<true> {
		try {
			await this.#send(body);
		} catch (failure) {
			const isUsedUp = failure instanceof ApiError && failure.status === 410;
			if (!(isUsedUp && this.#unanswered)) {
				this.#unanswered ||= failure instanceof ConnectionError;
				throw failure;
			}
		}
		return true;
	}
}
