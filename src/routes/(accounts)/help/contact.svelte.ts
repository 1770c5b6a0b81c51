import { failureText } from '#lib/accounts/failure-text.ts';
import { isEmailAddress } from '#lib/email-address.ts';
import { sendFeedback } from '#lib/feedback/feedback.ts';

type Values = { name: string; email: string; message: string; consent: boolean };

const empty: Values = { name: '', email: '', message: '', consent: false };

/** What each field lacks; nothing when it is fine. */
export function contactErrors({ name, email, message, consent }: Values) {
	let emailError = '';
	if (!email.trim()) emailError = 'Email is required';
	else if (!isEmailAddress(email)) emailError = 'Provide a valid email';
	return {
		name: name.trim() ? '' : 'Name is required',
		email: emailError,
		message: message.trim() ? '' : 'Message is required',
		consent: consent ? '' : 'You must agree to the privacy policy.'
	};
}

/** A message to the people who run the service; they answer to the address given in it. */
export class Contact {
	values = $state<Values>({ ...empty });
	errors = $state.raw({ name: '', email: '', message: '', consent: '' });
	sending = $state(false);
	sent = $state(false);
	failure = $state('');

	clear() {
		this.values = { ...empty };
	}

	async send() {
		if (this.sending) return;
		this.failure = '';
		this.errors = contactErrors(this.values);
		if (Object.values(this.errors).some(Boolean)) return;
		this.sending = true;
		const { name, email, message } = this.values;
		try {
			await sendFeedback({
				kind: 'issue',
				message: `${name.trim()} <${email}>\n\n${message.trim()}`
			});
			this.sent = true;
		} catch (failure) {
			this.failure = failureText(failure, {}, 'Could not send your message.');
		} finally {
			this.sending = false;
		}
	}
}
