/*
 * Plays one live meeting with two browser pages: a signed-in host and a guest who comes in by an
 * invite link. The server is first asked for a meeting and its guest links, and the number found
 * there leads the host into the room. Most of what the guest does is then checked on the host's
 * page, so that it has to travel from one to the other. The recap link is opened only after both
 * have left the room.
 */
import { expect, headersOf, overTheLine, signIn, test } from './test.ts';

test.use({
	permissions: ['microphone', 'camera']
});

test('a host, a guest and a shared screen meet in a live room', async ({
	page: host,
	person,
	browser
}) => {
	test.setTimeout(90_000);
	// A whole screen keeps a processor busy with nothing but its picture
	await host.addInitScript(() => {
		const { mediaDevices } = navigator;
		// The function needs its own object as "this", so it is bound before it is kept under
		// another name. All this is set up ahead of the sign-in because an init script only
		// reaches pages loaded after it.
		const share = mediaDevices.getDisplayMedia.bind(mediaDevices);
		mediaDevices.getDisplayMedia = (options) =>
			share({ ...options, video: { width: 640, height: 360 } });
	});
	await signIn(host, person);
	const headers = await headersOf(host.request, person);
	const found = await host.request.get('/api/v1/search?type_filter=meeting', { headers });
	const { results } = await found.json();
	const meeting = results.find(({ title }: { title: string }) => title.includes('check-in'));
	// The id found by the search is a text that ends in the number: "a_12" is split into "a" and
	// "12", and gives 12.
	const meeting_id = Number(meeting.id.split('_').at(-1));
	const links = await host.request.post('/local/guest-links', { data: { meeting_id }, headers });
	const { invite, recap } = await links.json();

	await host.goto(`/meeting/${meeting_id}/live`);
	await expect(host.getByText('Connected', { exact: true })).toBeVisible(overTheLine);
	await expect(host.getByText('You’re the first here.')).toBeVisible();
	// On a phone the app's bars would lie over the controls
	const desktop = host.viewportSize()!;
	await host.setViewportSize({ width: 390, height: 780 });
	await host.getByRole('button', { name: 'Mute microphone' }).click();
	await host.getByRole('button', { name: 'Unmute microphone' }).click();
	// A role locator passes over what is hidden, so this holds whether the bar is gone or just not
	// shown.
	await expect(host.getByRole('navigation')).toHaveCount(0);
	await host.setViewportSize(desktop);

	// A page made by the browser itself has a context of its own, so the guest doesn't share the
	// host's cookies.
	const guest = await browser.newPage({ permissions: ['microphone', 'camera'] });
	// Links from before keep working
	await guest.goto(invite.replace('/guest/join', '/meeting/room-7/join'));
	await expect(guest.getByText('You were redirected from an old invite link.')).toBeVisible();
	await guest.getByLabel('Your name *').fill('Gil');
	await guest.keyboard.press('Enter');
	await expect(guest.getByText('Connected', { exact: true })).toBeVisible(overTheLine);
	const participants = host.getByRole('region', { name: 'Participants' });
	await expect(participants.getByText('Gil')).toBeVisible();
	// Both pictures have to be there before the guest's camera goes off, or "Camera off" could
	// appear for one that had yet to arrive.
	await expect(participants.locator('video')).toHaveCount(2, overTheLine);

	await guest.getByRole('button', { name: 'Turn camera off' }).click();
	await expect(participants.getByText('Camera off')).toBeVisible();
	await guest.getByRole('button', { name: 'Mute microphone' }).click();
	await expect(participants.getByLabel('Microphone muted')).toBeVisible();

	await host.getByRole('button', { name: 'Share screen' }).click();
	await expect(host.getByText('Your screen')).toBeVisible();
	await expect(guest.getByRole('region', { name: 'Shared screens' }).locator('video')).toBeVisible(
		overTheLine
	);

	await guest.getByRole('button', { name: 'Leave' }).click();
	await expect(guest.getByLabel('Your name *')).toHaveValue('Gil');
	await expect(participants.getByText('Gil')).toHaveCount(0);
	await host.close();

	const claims = '**/api/v1/guest/claim/*';
	// This refuses each attempt until it is taken away again, which has to happen before "Try
	// again" is pressed.
	await guest.route(claims, (route) => route.fulfill({ status: 500 }));
	await guest.goto(recap);
	await expect(guest.getByRole('alert')).toContainText('Quillora has a problem');
	await guest.unroute(claims);
	await guest.getByRole('button', { name: 'Try again' }).click();
	await expect(guest.getByText('Read-only')).toBeVisible();
	await guest.close();
});
