import { apiClient } from '#lib/api/json.ts';
import { messageOf } from '#lib/api/refusal.ts';

const sendAcceptance = (body: Record<string, string>) =>
	apiClient.post('/teams/accept-invitation', body);

/** Somebody joins a team, with the account they have or with a new one. */
export class Acceptance {
	username = $state('');
	password = $state('');
	confirmation = $state('');
	firstName = $state('');
	lastName = $state('');
	error = $state('');
	submitting = $state(false);
	accepted = $state(false);
	#token: string;
	#send: typeof sendAcceptance;

	constructor(token: string, send = sendAcceptance) {
		this.#token = token;
		this.#send = send;
	}

	accept = () => this.#submit({});

	async createAccount() {
		const { username, password, firstName, lastName } = this;
		const fault = this.#fault();
		if (fault && !this.submitting) this.error = fault;
		else await this.#submit({ username, password, first_name: firstName, last_name: lastName });
	}

	#fault(): string | undefined {
		if (!this.username || !this.password) return 'Username and password are required';
		if (this.password.length < 8) return 'Password must be at least 8 characters long';
		if (this.password !== this.confirmation) return 'Passwords do not match';
	}

	async #submit(account: Record<string, string>) {
		if (this.submitting) return;
		this.submitting = true;
		this.error = '';
		try {
			await this.#send({ token: this.#token, ...account });
			this.accepted = true;
		} catch (failure) {
			this.error = messageOf(failure, 'Failed to accept invitation');
			this.submitting = false;
		}
	}
}
