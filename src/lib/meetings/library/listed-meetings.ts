import { listIn } from '../../api/list.ts';
import { toRecord } from '../loose-record.ts';

/** What lists tell of a meeting. */
export type ListedMeeting = {
	id: number;
	name: string | null;
	date: string | null;
	description: string | null;
	href: string;
	status: string | null;
	is_unread: boolean;
	/** Values by type */
	tags: Record<string, string[]>;
	duration_seconds: number | null;
};

const textOf = (value: unknown) => (typeof value === 'string' ? value : null);

const tagsOf = (tags: unknown) =>
	Object.fromEntries(
		Object.entries(toRecord(tags)).map(([type, values]) => [
			type,
			listIn(values).filter((value) => typeof value === 'string')
		])
	);

/** One odd record must not take the list with it: what can't be read is left out. */
export const listedMeetings = (answer: unknown): ListedMeeting[] =>
	listIn(answer).flatMap((record) => {
		const { id, name, date, description, href, status, is_unread, tags, duration_seconds } =
			toRecord(record);
		if (typeof id !== 'number') return [];
		return {
			id,
			name: textOf(name),
			date: textOf(date),
			description: textOf(description),
			href: textOf(href) ?? '',
			status: textOf(status),
			is_unread: is_unread === true,
			tags: tagsOf(tags),
			duration_seconds: typeof duration_seconds === 'number' ? duration_seconds : null
		};
	});
