import type { APIRequestContext } from '@playwright/test';
import type { Meeting } from '../src/lib/meetings/meeting.ts';
import type { TestPerson } from './test.ts';

/** Answers the number of the person's meeting of that name. */
export async function meetingNamed(request: APIRequestContext, person: TestPerson, name: string) {
	const { username, password } = person;
	const login = await request.post('/api/v1/auth/login', { form: { username, password } });
	const { access_token } = await login.json();
	const answer = await request.get('/api/v1/meetings', {
		headers: { Authorization: `Bearer ${access_token}` }
	});
	const meetings: Meeting[] = await answer.json();
	return meetings.find((meeting) => meeting.name === name)!.id;
}
