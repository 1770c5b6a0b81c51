import { ApiError, messageOf } from '../api/refusal.ts';
import { authStore } from '../auth/auth-state.svelte.ts';
import { OptimisticList } from '../optimistic.svelte.ts';
import * as contactRequests from './contact-requests.ts';
import type { Contact, ContactInput, ContactLink } from './contact.ts';

const nothingToSave = async () => {};

/** A contact is worth showing without its links. */
function withoutLinks(failure: unknown): ContactLink[] {
	if (failure instanceof ApiError) return [];
	throw failure;
}

/** The user's contacts and the one in detail. They outlive the page that shows them, not the sign-in. */
export class ContactsStore {
	selectedContact = $state.raw<Contact>();
	/** The links of the selected contact */
	links = $state.raw<ContactLink[]>([]);
	/** What the last operation failed with */
	error = $state<string>();
	#list = $state.raw(new OptimisticList<Contact>());
	#loads = $state({ list: false, selection: false });
	#turns = { list: 0, selection: 0 };
	#requests: typeof contactRequests;

	readonly contacts = $derived(this.#list.shown);
	readonly loading = $derived(this.#loads.list || this.#loads.selection);

	constructor(requests = contactRequests) {
		this.#requests = requests;
		authStore.onUserChange(() => this.#reset());
	}

	loadContacts(q?: string): Promise<void> {
		const list = this.#list;
		return this.#load('list', 'Failed to load contacts', (isLatest) =>
			list.load(async () => {
				const contacts = await this.#requests.fetchContacts({ q });
				if (isLatest()) list.saved = contacts;
			})
		);
	}

	selectContact(id: number): Promise<void> {
		return this.#load('selection', 'Failed to load contact', async (isLatest) => {
			const contact = await this.#requests.fetchContact(id);
			if (!isLatest()) return;
			this.selectedContact = contact;
			this.links = [];
			const links = await this.#requests.fetchContactLinks(id).catch(withoutLinks);
			if (isLatest()) this.links = links;
		});
	}

	clearSelection() {
		this.#turns.selection++;
		this.#loads.selection = false;
		this.selectedContact = undefined;
		this.links = [];
	}

	async createContact(input: ContactInput): Promise<Contact | undefined> {
		const request = () => this.#requests.createContact(input);
		const contact = await this.#change('Failed to create contact', request);
		if (contact) this.#list.add(contact);
		return contact;
	}

	async updateContact(id: number, input: ContactInput): Promise<Contact | undefined> {
		const request = () => this.#requests.updateContact(id, input);
		const contact = await this.#change('Failed to update contact', request);
		if (!contact) return;
		void this.#list.edit(id, contact, nothingToSave);
		if (this.selectedContact?.id === id) this.selectedContact = contact;
		return contact;
	}

	async deleteContact(id: number): Promise<boolean> {
		const request = () => this.#requests.deleteContact(id).then(() => true);
		if (!(await this.#change('Failed to delete contact', request))) return false;
		void this.#list.remove(id, nothingToSave);
		if (this.selectedContact?.id === id) {
			this.selectedContact = undefined;
			this.links = [];
		}
		return true;
	}

	/** For the selected contact */
	async createLink(id: number, link: Omit<ContactLink, 'id'>): Promise<ContactLink | undefined> {
		const request = () => this.#requests.createContactLink(id, link);
		const created = await this.#change('Failed to create link', request);
		if (created && this.selectedContact?.id === id) this.links = [...this.links, created];
		return created;
	}

	/** Only the latest load of its kind changes anything. */
	async #load(
		kind: 'list' | 'selection',
		fallback: string,
		work: (isLatest: () => boolean) => Promise<void>
	) {
		const turn = ++this.#turns[kind];
		const isLatest = () => turn === this.#turns[kind];
		this.error = undefined;
		this.#loads[kind] = true;
		try {
			await work(isLatest);
		} catch (failure) {
			if (isLatest()) this.#fail(failure, fallback);
		} finally {
			if (isLatest()) this.#loads[kind] = false;
		}
	}

	/** Answers nothing when it failed, or when whoever asked has signed out since. */
	async #change<Answer>(
		fallback: string,
		request: () => Promise<Answer>
	): Promise<Answer | undefined> {
		const { signInId } = authStore;
		const isSameUser = () => signInId === authStore.signInId;
		this.error = undefined;
		try {
			const answer = await request();
			if (isSameUser()) return answer;
		} catch (failure) {
			if (isSameUser()) this.#fail(failure, fallback);
		}
	}

	#fail(failure: unknown, fallback: string) {
		console.error('[ContactsStore]', failure);
		this.error = messageOf(failure, fallback);
	}

	#reset() {
		this.#turns.list++;
		this.#loads.list = false;
		this.#list = new OptimisticList();
		this.error = undefined;
		this.clearSelection();
	}
}

export const contactsStore = new ContactsStore();
