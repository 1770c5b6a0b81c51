import { Table } from '../store.ts';
import { people, type Person } from '../world.ts';

type Deletion = { id: number; person_id: number; reason: string | null; scheduled_for: string };
export const deletions = new Table<Deletion>('account_deletions');

export const deletionOf = ({ id }: Person) => deletions.list((d) => d.person_id === id)[0];

/** Nobody, once the account's last day has come. */
export function livingPerson(id: number | string): Person | undefined {
	const person = people.get(id);
	const deletion = person && deletionOf(person);
	return deletion && Date.parse(deletion.scheduled_for) <= Date.now() ? undefined : person;
}
