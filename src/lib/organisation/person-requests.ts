import { apiClient } from '../api/json.ts';
import { listIn } from '../api/list.ts';
import { fetchFromBackend } from '../api/named.ts';
import type { User } from '../auth/user.ts';
import { refused, traced } from '../api/failures.ts';
import type { Person } from './person.ts';

export async function fetchPeople(): Promise<Person[]> {
	const request = apiClient.get('/api/v1/organizations/people/', {
		failure: refused('fetch people')
	});
	return listIn(await traced('fetchPeople', request));
}

/** The signed-in user with a primary organisation, or an empty list when the backend knows nobody. */
export async function fetchCurrentUser(): Promise<User | []> {
	const user = await traced('fetchCurrentUser', fetchFromBackend<User>('users/me'));
	if (Array.isArray(user) || user.primary_organization_id) return user;
	const first = user.organizations?.[0];
	return first ? { ...user, primary_organization_id: first.id } : user;
}
