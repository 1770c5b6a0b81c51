import { messageOf, isMissing } from '../api/refusal.ts';
import { authStore } from '../auth/auth-state.svelte.ts';
import { Latest } from '../latest.svelte.ts';
import { OptimisticList } from '../optimistic.svelte.ts';
import * as contactRequests from './contact-requests.ts';
import type { Contact, ContactInput, ContactLink } from './contact.ts';
import { makeOnce } from '../make-once.ts';

const nothingToSave = async () => {};

/** The kinds of work, of which each may fail on its own */
type Work = 'list' | 'selection' | 'change';

/** The user's contacts and the one in detail. They outlive the page that shows them, not the sign-in. */
export class ContactsStore {
	selectedContact = $state.raw<Contact>();
	/** What is linked to the selected contact */
	links = $state.raw<Latest<ContactLink[]>>();
	/** Who is about to be selected */
	selectingId = $state<number>();
	#list = $state.raw(new OptimisticList<Contact>());
	#loads = $state({ list: false, selection: false });
	#errors = $state<Partial<Record<Work, string>>>({});
	#turns = { list: 0, selection: 0 };
	#requests: typeof contactRequests;
	#create: (input: ContactInput) => Promise<Contact>;

	readonly contacts = $derived(this.#list.shown);
	readonly loading = $derived(this.#loads.list || this.#loads.selection);
	/** What the last operation failed with, or else the last load of the list */
	readonly error = $derived(this.#errors.change ?? this.#errors.selection ?? this.#errors.list);

	constructor(requests = contactRequests) {
		this.#requests = requests;
		this.#create = makeOnce(
			'contact',
			(input) => requests.createContact(input),
			async (input) => {
				const found = await requests.fetchContacts({ q: input.name });
				const fields = Object.entries(input) as [keyof ContactInput, string | null][];
				return found.find((contact) => fields.every(([name, text]) => contact[name] === text));
			}
		);
		authStore.onUserChange(() => this.#reset());
	}

	/** Whether the contacts are missing because they couldn't be read */
	get isListMissing() {
		return this.#errors.list !== undefined;
	}

	/** For whoever made the last change and says itself what is wrong. */
	takeFailure(): string | undefined {
		const failure = this.#errors.change;
		this.#begin('change');
		return failure;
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

	async selectContact(id: number): Promise<void> {
		this.selectingId = id;
		await this.#load('selection', 'Failed to load contact', async (isLatest) => {
			const contact = await this.#requests.fetchContact(id);
			if (!isLatest()) return;
			this.selectedContact = contact;
			this.links = new Latest(() => this.#requests.fetchContactLinks(id));
			void this.links.load();
		});
		if (!this.#loads.selection) this.selectingId = undefined;
	}

	clearSelection() {
		this.#turns.selection++;
		this.#loads.selection = false;
		this.selectingId = undefined;
		this.selectedContact = undefined;
		this.links = undefined;
	}

	async createContact(input: ContactInput): Promise<Contact | undefined> {
		const request = () => this.#create(input);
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
		const request = async () => {
			// Whoever is gone already was deleted by a try whose answer got lost, or elsewhere
			await this.#requests.deleteContact(id).catch((failure) => {
				if (!isMissing(failure)) throw failure;
			});
			return true;
		};
		if (!(await this.#change('Failed to delete contact', request))) return false;
		void this.#list.remove(id, nothingToSave);
		if (this.selectedContact?.id === id) this.clearSelection();
		return true;
	}

	/** For the selected contact */
	async createLink(id: number, link: Omit<ContactLink, 'id'>): Promise<ContactLink | undefined> {
		const request = () => this.#requests.createContactLink(id, link);
		const created = await this.#change('Failed to create link', request);
		const { links } = this;
		if (created && this.selectedContact?.id === id && links?.data)
			links.cancel([...links.data, created]);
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
		this.#begin(kind);
		this.#loads[kind] = true;
		try {
			await work(isLatest);
		} catch (failure) {
			if (isLatest()) this.#fail(kind, failure, fallback);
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
		this.#begin('change');
		try {
			const answer = await request();
			if (isSameUser()) return answer;
		} catch (failure) {
			if (isSameUser()) this.#fail('change', failure, fallback);
		}
	}

	/** Only a new load makes up for a list that is missing. */
	#begin(work: Work) {
		this.#errors = work === 'list' ? {} : { list: this.#errors.list };
	}

	#fail(work: Work, failure: unknown, fallback: string) {
		console.error('[ContactsStore]', failure);
		this.#errors[work] = messageOf(failure, fallback);
	}

	#reset() {
		this.#turns.list++;
		this.#loads.list = false;
		this.#list = new OptimisticList();
		this.#errors = {};
		this.clearSelection();
	}
}

export const contactsStore = new ContactsStore();
