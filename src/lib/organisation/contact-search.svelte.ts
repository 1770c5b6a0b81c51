import { messageOf } from '../api/refusal.ts';
import { debounce } from '../debounce.ts';
import { Latest } from '../latest.svelte.ts';
import * as contactRequests from './contact-requests.ts';
import type { Contact } from './contact.ts';
import { makeOnce } from '../make-once.ts';

const plainStatus = { failure: ({ status }: Response) => `HTTP ${status}` };

type Found = {
	/** The text that was looked up; absent before the first search */
	text?: string;
	contacts: Contact[];
	error?: string;
};
const nothing: Found = { contacts: [] };

/** Looks contacts up by what is typed, and makes a new one of a name that nobody has. */
export class ContactSearch {
	query = $state('');
	creating = $state(false);
	#creationError = $state<string>();
	#found: Latest<Found, [string]>;
	#requests: Pick<typeof contactRequests, 'fetchContacts' | 'createContact'>;
	#create: (name: string) => Promise<Contact>;

	readonly text = $derived(this.query.trim());

	constructor(
		requests: Pick<typeof contactRequests, 'fetchContacts' | 'createContact'> = contactRequests
	) {
		this.#requests = requests;
		this.#create = makeOnce(
			'contact_name',
			(name) => requests.createContact({ name }, plainStatus),
			async (name) =>
				(await requests.fetchContacts({ q: name }, plainStatus)).find(
					(contact) => contact.name === name
				)
		);
		this.#found = new Latest((text: string) => this.#lookUp(text), nothing);
	}

	get contacts() {
		return this.#found.data!.contacts;
	}
	get error() {
		return this.#creationError ?? (this.#found.loading ? undefined : this.#found.data!.error);
	}
	/** Whether the answer for what is typed is still to come */
	get searching() {
		return this.#found.data!.text !== this.text;
	}

	searchSoon = debounce(() => this.search(), 200);

	search = () => {
		this.searchSoon.cancel();
		this.#creationError = undefined;
		void this.#found.load(this.text);
	};

	/** A name is new once it was looked up and neither a contact nor somebody picked has it. */
	isNewName(picked: Contact[]): boolean {
		const name = this.text.toLowerCase();
		const isTaken = (contact: Contact) => contact.name?.toLowerCase() === name;
		return name.length > 1 && !this.searching && ![...this.contacts, ...picked].some(isTaken);
	}

	async create(): Promise<Contact | undefined> {
		if (this.creating) return;
		const name = this.text;
		this.creating = true;
		this.#creationError = undefined;
		try {
			const contact = await this.#create(name);
			// Whatever was typed meanwhile is the next name
			if (this.text === name) this.clear();
			return contact;
		} catch (failure) {
			this.#creationError = messageOf(failure, 'Could not create contact');
		} finally {
			this.creating = false;
		}
	}

	clear() {
		this.searchSoon.cancel();
		this.#found.cancel(nothing);
		this.query = '';
	}

	async #lookUp(text: string): Promise<Found> {
		try {
			return { text, contacts: await this.#requests.fetchContacts({ q: text }, plainStatus) };
		} catch (failure) {
			return { text, contacts: [], error: messageOf(failure, 'Could not search contacts') };
		}
	}
}
