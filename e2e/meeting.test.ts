import { meetingNamed } from './meetings.ts';
import { addPerson, expect, signIn, test } from './test.ts';

test('a failed meeting is processed again, and its page turns into the finished one', async ({
	app,
	person,
	request
}) => {
	await app.goto(`/meeting/${await meetingNamed(request, person, 'Planning round')}`);
	await expect(app.getByRole('heading', { name: 'Processing failed' })).toBeVisible();
	await expect(app.getByText('The recording could not be read to its end.')).toBeVisible();
	await app.getByRole('button', { name: 'Retry processing' }).click();
	await expect(app.getByText("You can leave this page; we'll keep working.")).toBeVisible();
	const tabs = app.getByRole('group', { name: 'Meeting content' });
	await expect(tabs).toBeVisible({ timeout: 30_000 });
	await expect(app.getByText('Ready', { exact: true })).toBeVisible();
	await expect(tabs.getByRole('button', { pressed: true })).toHaveText('source');
	await expect(app).toHaveTitle('Planning round');
});

test('a meeting goes with the person who may see it', async ({ app, person, request, context }) => {
	const id = await meetingNamed(request, person, 'Recorded call');
	await app.goto(`/meeting/${id}`);
	await expect(app.getByRole('heading', { name: 'Recorded call' })).toBeVisible();
	const otherTab = await context.newPage();
	await signIn(otherTab, await addPerson(request));
	await expect(app.getByRole('heading', { name: '404' })).toBeVisible();
	await expect(app.getByText('Recorded call')).toHaveCount(0);
});
