import { expect, test, vi } from 'vitest';
import { authStore } from '../auth/auth-state.svelte.ts';
import { deferred, json, tokenFor } from '../testing.ts';
import type { Contact, ContactInput, ContactLink } from './contact.ts';
import { ContactsStore } from './contacts-store.svelte.ts';

const contact = (id: number, name = `Person ${id}`) => ({ id, name }) as Contact;
const input = (name: string): ContactInput => ({ name, email: null, phone: null, notes: null });

/** A backend whose answers the test sends, in whatever order. */
function world() {
	const waiting: { asked: string; answer: (answer: Response) => void }[] = [];
	vi.stubGlobal('fetch', (address: string, { method = 'GET' }: RequestInit = {}) => {
		const { promise, resolve } = deferred<Response>();
		waiting.push({ asked: `${method} ${address}`, answer: resolve });
		return promise;
	});
	async function answer(asked: string, body: unknown, status = 200) {
		const at = await vi.waitUntil(() => {
			const index = waiting.findIndex((request) => request.asked === asked);
			return index === -1 ? false : { index };
		});
		waiting
			.splice(at.index, 1)[0]!
			.answer(status === 204 ? new Response(null, { status }) : json(body, status));
		await new Promise((resolve) => setTimeout(resolve));
	}
	return { store: new ContactsStore(), answer };
}

const ids = (store: ContactsStore) => store.contacts.map(({ id }) => id);

test('a slow answer to an older search changes nothing', async () => {
	const { store, answer } = world();
	void store.loadContacts('a b');
	void store.loadContacts('');
	await answer('GET /api/v1/contacts', [contact(1), contact(2)]);
	expect(store.loading).toBe(false);
	await answer('GET /api/v1/contacts?q=a+b', [contact(2)]);
	expect(ids(store)).toEqual([1, 2]);
});

test('what was made, changed and deleted during a load stays so', async () => {
	const { store, answer } = world();
	void store.loadContacts();
	await answer('GET /api/v1/contacts', [contact(1), contact(2)]);
	void store.loadContacts();
	void store.createContact(input('New'));
	await answer('POST /api/v1/contacts', contact(3));
	void store.updateContact(1, input('Ada'));
	await answer('PATCH /api/v1/contacts/1', contact(1, 'Ada'));
	const deletion = store.deleteContact(2);
	await answer('DELETE /api/v1/contacts/2', null, 204);
	expect(await deletion).toBe(true);
	await answer('GET /api/v1/contacts', [contact(1), contact(2)]);
	expect(store.contacts).toEqual([contact(3), contact(1, 'Ada')]);
});

test('a contact never stands over the links of another', async () => {
	const { store, answer } = world();
	const link = (id: number) => ({ id, target_type: 'task', target_id: 5 }) as ContactLink;
	void store.selectContact(1);
	await answer('GET /api/v1/contacts/1', contact(1));
	await answer('GET /api/v1/contacts/1/links', [link(10)]);
	expect(store.links?.data).toEqual([link(10)]);

	void store.selectContact(2);
	void store.selectContact(3);
	await answer('GET /api/v1/contacts/3', contact(3));
	expect(store.selectedContact).toEqual(contact(3));
	expect(store.links?.data).toBeUndefined();
	await answer('GET /api/v1/contacts/2', contact(2));
	expect(store.selectedContact).toEqual(contact(3));

	await answer('GET /api/v1/contacts/3/links', {}, 500);
	expect(store).toMatchObject({ error: undefined, loading: false });
	expect(store.links).toMatchObject({ data: undefined, error: expect.any(Error) });

	void store.selectContact(4);
	await answer('GET /api/v1/contacts/4', {}, 403);
	expect(store.selectedContact).toEqual(contact(3));
	expect(store.error).toMatch(/^HTTP 403/);
});

test('a list that is missing is never taken for an empty one', async () => {
	const { store, answer } = world();
	void store.loadContacts();
	await answer('GET /api/v1/contacts', {}, 500);
	void store.createContact(input('New'));
	await answer('POST /api/v1/contacts', {}, 409);
	expect(store.error).toMatch(/^HTTP 409/);
	void store.deleteContact(1);
	await answer('DELETE /api/v1/contacts/1', {}, 404);
	expect(store.error).toMatch(/^HTTP 500/);
	expect(store.isListMissing).toBe(true);
});

test('the next user sees nothing of the last one, nor do late answers', async () => {
	const { store, answer } = world();
	authStore.signIn({ access_token: tokenFor('anna') });
	void store.loadContacts();
	await answer('GET /api/v1/contacts', [contact(1)]);
	void store.selectContact(1);
	await answer('GET /api/v1/contacts/1', contact(1));
	void store.loadContacts();
	const creation = store.createContact(input('New'));
	await vi.waitFor(() => expect(store.loading).toBe(true));

	authStore.signIn({ access_token: tokenFor('bo') });
	const empty = { contacts: [], selectedContact: undefined, links: undefined, loading: false };
	expect(store).toMatchObject(empty);
	await answer('GET /api/v1/contacts', [contact(1)]);
	await answer('GET /api/v1/contacts/1/links', [{ id: 1 }]);
	await answer('POST /api/v1/contacts', contact(2));
	expect(await creation).toBeUndefined();
	expect(store).toMatchObject(empty);
});
