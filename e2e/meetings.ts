/*
 * Lets a test call a meeting by its name and get the number that its address needs, asking the
 * server as the given person.
 */
import type { APIRequestContext } from '@playwright/test';
import type { Meeting } from '../src/lib/meetings/meeting.ts';
import { headersOf, type TestPerson } from './test.ts';

/** Answers the number of the person's meeting of that name. */
export async function meetingNamed(request: APIRequestContext, person: TestPerson, name: string) {
	const headers = await headersOf(request, person);
	const answer = await request.get('/api/v1/meetings', { headers });
	const meetings: Meeting[] = await answer.json();
	// A name that isn't there throws here; of several with the same name, the first counts.
	return meetings.find((meeting) => meeting.name === name)!.id;
}
