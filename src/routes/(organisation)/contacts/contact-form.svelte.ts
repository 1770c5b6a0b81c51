import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { Contact, ContactInput } from '#lib/organisation/contact.ts';
import { contactsStore } from '#lib/organisation/contacts-store.svelte.ts';

export type ContactFields = Record<keyof ContactInput, string>;

type Opened = {
	/** Absent for a new one */
	contact?: Contact;
	fields: ContactFields;
};

const fieldsOf = (contact?: Partial<Contact>): ContactFields => ({
	name: contact?.name ?? '',
	email: contact?.email ?? '',
	phone: contact?.phone ?? '',
	notes: contact?.notes ?? ''
});

/** What could not be saved waits for the same form to be opened again, by the same person. */
const refused = new Map<string, ContactFields>();
const keyOf = ({ contact }: Pick<Opened, 'contact'>) =>
	`${authStore.userId}/${contact?.id ?? 'new'}`;

/** The dialog that adds or edits a contact. */
export class ContactForm {
	opened = $state<Opened>();

	open(contact?: Contact) {
		this.opened = {
			contact,
			fields: { ...(refused.get(keyOf({ contact })) ?? fieldsOf(contact)) }
		};
	}

	cancel() {
		if (this.opened) refused.delete(keyOf(this.opened));
		this.close();
	}

	close() {
		this.opened = undefined;
	}

	async save(input: ContactInput) {
		const form = this.opened!;
		const key = keyOf(form);
		const saved = form.contact
			? await contactsStore.updateContact(form.contact.id, input)
			: await contactsStore.createContact(input);
		if (saved) refused.delete(key);
		// Otherwise it was cancelled meanwhile, or its writer has gone
		if (this.opened !== form) return;
		if (!saved) refused.set(key, fieldsOf(input));
		this.close();
	}

	/** What is typed, as a text that can be kept; nothing while it is as it was opened */
	read = () => {
		if (!this.opened) return '';
		const { contact, fields } = this.opened;
		const untouched = JSON.stringify(fields) === JSON.stringify(fieldsOf(contact));
		return untouched ? '' : JSON.stringify(this.opened);
	};

	resume = (text: string) => {
		this.opened = JSON.parse(text);
	};
}
