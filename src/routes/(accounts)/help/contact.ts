import { isEmailAddress } from '#lib/email-address.ts';
import { sendFeedback } from '#lib/feedback/feedback.ts';

export type Message = { name: string; email: string; message: string; consent: boolean };

/** What each field lacks; nothing when it is fine. */
export function contactErrors({ name, email, message, consent }: Message) {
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

/** To the people who run the service; they answer to the address given in it. */
export async function sendMessage({ name, email, message }: Message): Promise<true> {
	await sendFeedback({
		kind: 'issue',
		message: `${name.trim()} <${email}>\n\n${message.trim()}`
	});
	return true;
}
