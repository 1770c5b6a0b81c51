import { apiClient, statusLine } from '../api/json.ts';
import { listIn } from '../api/list.ts';
import { path, query } from '../api/path.ts';
import type { Contact, ContactInput, ContactLink } from './contact.ts';

export async function fetchContacts(
	{ q, limit }: { q?: string; limit?: number } = {},
	options = statusLine
): Promise<Contact[]> {
	const address = `/api/v1/contacts${query({ limit, q: q || undefined })}`;
	return listIn(await apiClient.get(address, options));
}

export const fetchContact = (id: number) =>
	apiClient.get<Contact>(path`/api/v1/contacts/${id}`, statusLine);

/** A name alone makes a contact too. */
export const createContact = (
	input: Pick<ContactInput, 'name'> & Partial<ContactInput>,
	options = statusLine
) => apiClient.post<Contact>('/api/v1/contacts', input, options);

export const updateContact = (id: number, input: ContactInput) =>
	apiClient.patch<Contact>(path`/api/v1/contacts/${id}`, input, statusLine);

export async function deleteContact(id: number): Promise<void> {
	await apiClient.delete(path`/api/v1/contacts/${id}`, statusLine);
}

export async function fetchContactLinks(id: number): Promise<ContactLink[]> {
	return listIn(await apiClient.get(path`/api/v1/contacts/${id}/links`, statusLine));
}

export const createContactLink = (id: number, link: Omit<ContactLink, 'id'>) =>
	apiClient.post<ContactLink>(path`/api/v1/contacts/${id}/links`, link, statusLine);
