import { expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { CalendarConnections } from '../calendar/calendar-connections.svelte.ts';
import type { Calendar } from '../calendar/calendar.ts';
import { finishCalendar } from '../calendar/finish.ts';
import { oauthProvider } from '../calendar/oauth-provider.ts';
import * as calendarRequests from '../calendar/requests.ts';
import { finishGitHub } from '../github/finish.ts';
import { syncMessage } from '../github/github-integration.svelte.ts';

vi.spyOn(console, 'error').mockReturnValue();

const refusal = new ApiError('It expired.', 400);

test.each([
	['', /^GitHub sent no authorization code/, 0, 0],
	['installation_id=4&state=s', /^GitHub sent no authorization code/, 0, 0],
	['installation_id=4&code=c', /^GitHub sent an incomplete response/, 0, 0],
	['code=c&state=s', 'It expired. Start again from settings.', 0, 1],
	['installation_id=4&code=c&state=s', /^1 repository available/, 1, 0]
])('GitHub sends back "%s": %s', async (answer, text, installs, links) => {
	const completeGitHubInstall = vi.fn().mockResolvedValue({ repositories: [{}] });
	const linkGitHubAuthorization = vi.fn().mockRejectedValue(refusal);
	const requests = { completeGitHubInstall, linkGitHubAuthorization };
	const outcome = await finishGitHub(new URLSearchParams(answer), requests);
	expect(outcome.text).toMatch(text);
	expect(outcome.failed).toBe(installs ? undefined : true);
	expect(completeGitHubInstall).toHaveBeenCalledTimes(installs);
	expect(linkGitHubAuthorization).toHaveBeenCalledTimes(links);
});

test.each([
	['error=access_denied', 'Authorization denied: access_denied', 3000],
	['state=s', 'No authorization code received.', 3000],
	['code=bad', 'It expired.', 4000],
	['code=lost', new ConnectionError().message, 4000],
	['code=good', 'Taking you back to settings…', 1500]
])('a calendar provider sends back "%s": %s', async (answer, text, ms) => {
	oauthProvider.remember('microsoft');
	const complete = vi.fn(async (_provider: string, code: string) => {
		if (code === 'bad') throw refusal;
		if (code === 'lost') throw new ConnectionError();
	});
	const outcome = await finishCalendar(new URLSearchParams(answer), complete);
	expect(outcome).toMatchObject({ text, next: { ms } });
	if (answer.startsWith('code'))
		expect(complete.mock.calls[0]).toMatchObject(['microsoft', {}, '']);
	expect(oauthProvider.get()).toBe(answer === 'code=good' ? 'google' : 'microsoft');
});

test('two tabs that connect different calendars keep them apart', () => {
	oauthProvider.remember('google');
	localStorage.setItem('calendar_oauth_provider', 'microsoft');
	expect(oauthProvider.get()).toBe('google');
	oauthProvider.forget();
	expect(oauthProvider.get()).toBe('microsoft');
	oauthProvider.forget();
});

test.each([
	[12, 1, 1, 'Stored 12 commits from 1 repository.'],
	[1, 2, 2, 'Stored 1 commit from 2 repositories.'],
	[0, 0, 0, 'No commits stored. No repository is selected yet.'],
	[0, 2, 2, 'No commits stored. Nothing new in the last 7 days on the selected repositories.']
])('%i commits of %i repositories', (commits_stored, repositories_synced, selected, text) => {
	expect(syncMessage({ commits_stored, repositories_synced }, selected)).toBe(text);
});

const calendar = (id: number): Calendar => ({
	id,
	calendar_id: `${id}`,
	is_selected: false,
	is_primary: false
});

test('a sync tells a missing permission from other failures', async () => {
	const syncCalendars = vi.fn();
	const calendars = new CalendarConnections(vi.fn(), { ...calendarRequests, syncCalendars });
	for (const [failure, text, asksAgain] of [
		[new ApiError('No: MISSING calendar Scope', 403), /^Google needs reconnection/, true],
		[new ApiError('Busy', 503), 'Could not sync calendars: Busy', true],
		[new ConnectionError(), /^Could not sync calendars. Check your connection/, true]
	] as const) {
		syncCalendars.mockRejectedValueOnce(failure);
		await calendars.sync('google');
		expect(calendars.report.failure?.message).toMatch(text);
		expect(calendars.reconnectRequired.has('google')).toBe(asksAgain);
	}
	syncCalendars.mockResolvedValue([calendar(1)]);
	await calendars.sync('google');
	expect(calendars.reconnectRequired.size).toBe(0);
	expect(calendars.calendars.google.data).toEqual([calendar(1)]);
});

test('a reconnection that fails half way leaves nobody on the provider’s page', async () => {
	const leave = vi.fn();
	const disconnectCalendar = vi.fn().mockRejectedValueOnce(refusal).mockResolvedValue(undefined);
	const fetchConsentPage = async () => 'https://provider.test';
	const requests = { ...calendarRequests, disconnectCalendar, fetchConsentPage };
	const calendars = new CalendarConnections(leave, requests);
	await calendars.reconnect('google');
	expect(calendars.report.failure?.message).toBe('Could not disconnect: It expired.');
	expect(leave).not.toHaveBeenCalled();
	await calendars.reconnect('google');
	expect(leave).toHaveBeenCalledWith('https://provider.test');
});
