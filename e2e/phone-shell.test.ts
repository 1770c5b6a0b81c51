/*
 * Runs the app in a browser with a fake of the native phone shell, and checks how a shared
 * recording and an opened link get through to the page. `putIntoShell` plants the fake with
 * prepared answers, and `inShell` later asks it what was called or has it raise an event. Both
 * send functions as source text, so these may use only their arguments and the globals of the
 * page.
 */
import type { Page } from '@playwright/test';
import { installFakeShell } from '../src/lib/native/testing.ts';
import { expect, test } from './test.ts';

type Shell = ReturnType<typeof installFakeShell>;

const recording = {
	tempPath: '/tmp/call',
	name: 'Recording 2026-05-01.m4a',
	mimeType: 'audio/mp4',
	callMetadata: { source_authority: 'com.phone.dialer' }
};

/**
 * Has to come before `goto`, since init scripts run only in documents loaded afterwards.
 */
const putIntoShell = (page: Page, answers: Record<string, unknown>) =>
	page.addInitScript(`globalThis.shell = (${installFakeShell})(${JSON.stringify(answers)})`);

const inShell = <Answer>(page: Page, ask: (shell: Shell) => Answer) =>
	page.evaluate(`(${ask})(globalThis.shell)`) as Promise<Answer>;

test('in the phone shell a shared call gets a name, and links open their page', async ({ app }) => {
	await putIntoShell(app, { 'ShareReceiver.getPendingShare': recording });
	await app.goto('/contacts');

	const dialog = app.getByRole('dialog', { name: 'Who was this call with?' });
	await expect(dialog).toContainText(recording.name);
	await expect(dialog.getByLabel('Name, contact or team')).toBeFocused();
	await app.keyboard.type('Lena');
	await dialog.getByRole('button', { name: 'Create contact “Lena”' }).click();
	await expect(app.getByText(`"${recording.name}" uploaded to Quillora`)).toBeVisible();
	await expect(dialog).toBeHidden();
	const uploads = await inShell(app, (shell) => shell.callsOf('ShareReceiver.uploadSharedFile'));
	expect(uploads).toMatchObject([
		{
			tempPath: recording.tempPath,
			callMetadata: { call_contact: 'Lena', call_contact_create: true }
		}
	]);

	// An event raised before the app listens to the shell could go unheard, hence the wait.
	await expect.poll(() => inShell(app, (shell) => shell.isHeard('App.appStateChange'))).toBe(true);
	await inShell(app, (shell) =>
		shell.raise('App.appUrlOpen', { url: 'https://quillora.test/tasks?view=open#top' })
	);
	// Only path and query are taken over from the link; its host and `#top` are dropped.
	await expect(app).toHaveURL('/tasks?view=open');
});
