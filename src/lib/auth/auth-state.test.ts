import { beforeEach, expect, test, vi } from 'vitest';
import { AuthStore, authStore } from './auth-state.svelte.ts';
import { tokenRefreshManager } from './refresh.ts';
import { validateStoredToken } from './session-check.ts';
import { deferred, json, tokenFor } from '../testing.ts';

const request = vi.fn<typeof fetch>();
const stored = () => JSON.parse(localStorage.getItem('auth') ?? 'null');
const ada = { id: 1, username: 'ada', first_name: 'Ada', last_name: '', is_superuser: true };

beforeEach(() => {
	vi.stubGlobal('fetch', request);
	request.mockReset();
	localStorage.clear();
	authStore.clearAuth();
	tokenRefreshManager.lastRefreshAttempt = 0;
});

test.each(['{broken', '[]', '"text"', '{"token": 5}'])(
	'a damaged record %j counts as none',
	(text) => {
		localStorage.setItem('auth', text);
		expect(new AuthStore().isAuthenticated).toBe(false);
		expect(stored()).toEqual({ token: null, user: null });
	}
);

test('a restored user has no admin rights until the backend confirms them', async () => {
	localStorage.setItem(
		'auth',
		JSON.stringify({ token: tokenFor('a'), refreshToken: 'r', user: ada })
	);
	const store = new AuthStore();
	expect(store.user?.is_superuser).toBe(false);
	expect(stored()).not.toHaveProperty('refreshToken');

	authStore.followStorage();
	expect(authStore.user?.is_superuser).toBe(false);
	request.mockResolvedValue(json(ada));
	await validateStoredToken();
	expect(authStore.user?.is_superuser).toBe(true);
});

test.each([
	['answers 500', () => Promise.resolve(json({}, 500))],
	['is out of reach', () => Promise.reject(new TypeError('Failed to fetch'))]
])('a backend that %s at start leaves the user signed in', async (_, answer) => {
	authStore.signIn({ access_token: tokenFor('a') });
	request.mockImplementation(answer);
	await validateStoredToken();
	expect(authStore.isAuthenticated).toBe(true);
});

test('a returning admin whose token has expired gets the rights back after the refresh', async () => {
	authStore.signIn({ access_token: tokenFor('old') });
	request
		.mockResolvedValueOnce(json({}, 401))
		.mockResolvedValueOnce(json({ access_token: tokenFor('old', 7200) }))
		.mockResolvedValueOnce(json(ada));
	await validateStoredToken();
	expect(authStore.user?.is_superuser).toBe(true);
});

test('a refresh that nobody answers at start leaves the user signed in', async () => {
	authStore.signIn({ access_token: tokenFor('old') });
	request.mockResolvedValueOnce(json({}, 401)).mockResolvedValue(json({}, 503));
	await validateStoredToken();
	expect(authStore.isAuthenticated).toBe(true);
});

test('a refused refresh signs out and leaves nothing behind', async () => {
	authStore.signIn({ access_token: tokenFor('old') });
	request.mockResolvedValue(json({ detail: 'Your session has ended' }, 401));
	await validateStoredToken();
	expect(authStore.isAuthenticated).toBe(false);
	expect(localStorage.getItem('auth')).toBeNull();
});

test('a start-up check that fails late does not touch a newer sign-in', async () => {
	authStore.signIn({ access_token: tokenFor('old') });
	const late = deferred<Response>();
	request.mockReturnValueOnce(late.promise).mockResolvedValue(json({}, 401));
	const check = validateStoredToken();
	const current = tokenFor('new');
	authStore.signIn({ access_token: current });
	late.resolve(json({}, 401));
	await check;
	expect(authStore.token).toBe(current);
});

test('a refresh in flight does not sign a signed-out user in again', async () => {
	authStore.signIn({ access_token: tokenFor('old') });
	const late = deferred<Response>();
	request.mockReturnValueOnce(late.promise);
	const refresh = tokenRefreshManager.refreshToken(authStore.token!);
	authStore.clearAuth();
	late.resolve(json({ access_token: tokenFor('new') }));
	expect(await refresh).toBeNull();
	expect(authStore.isAuthenticated).toBe(false);
});

test.each([
	['a renewed token', { token: tokenFor('a', 7200), user: ada }, false],
	['a renewed token without a record', { token: tokenFor('a', 7200), user: null }, false],
	['somebody else', { token: tokenFor('b'), user: { ...ada, id: 2 } }, true],
	['somebody whose record follows', { token: tokenFor('b'), user: null }, true],
	['a sign-out', { token: null, user: null }, true]
])('another tab brings %s', (_, record, changed) => {
	authStore.signIn({ access_token: tokenFor('a') });
	authStore.setUser(ada);
	const reset = vi.fn();
	const stop = authStore.onUserChange(reset);
	localStorage.setItem('auth', JSON.stringify(record));
	authStore.followStorage();
	expect(authStore.token).toBe(record.token);
	expect(reset).toHaveBeenCalledTimes(changed ? 1 : 0);
	expect(authStore.user?.is_superuser ?? false).toBe(!changed);
	stop();
});

test.each([
	['though this one has just stored the sign-in again', 'a', null],
	['and takes the next sign-in along, however late this one hears of it', 'b', 'b']
])('a sign-out in another tab holds, %s', (_, inStorage, left) => {
	authStore.signIn({ access_token: tokenFor('a') });
	const oldValue = localStorage.getItem('auth');
	localStorage.setItem('auth', JSON.stringify({ token: tokenFor(inStorage), user: null }));
	const ended = JSON.stringify({ token: null, user: null });
	for (const change of [
		{ oldValue, newValue: ended },
		{ oldValue: ended, newValue: null }
	])
		window.dispatchEvent(new StorageEvent('storage', { key: 'auth', ...change }));
	expect(authStore.userId).toBe(left);
	expect(!!stored()?.token).toBe(!!left);
});

test.each([
	[{ first_name: 'Ada', last_name: null }, 'Ada', ''],
	[{ first_name: null, last_name: null }, 'Eva', 'Holm Berg'],
	[{ username: 'ANNA', last_name: 'Berg' }, 'Anna', 'Berg'],
	[{ username: null, email: 'bo@quillora.test' }, 'Bo', '']
])('the record %j gets whole names, also from the storage', (gaps, first_name, last_name) => {
	const record = { id: 1, username: 'eva.holm_berg@quillora.test', ...gaps } as typeof ada;
	authStore.signIn({ access_token: tokenFor('a') });
	authStore.setUser(record);
	expect(authStore.user).toMatchObject({ first_name, last_name });
	localStorage.setItem('auth', JSON.stringify({ token: tokenFor('a'), user: record }));
	expect(new AuthStore().user).toMatchObject({ first_name, last_name });
});

test('whose sign-in it is stands in the token, whether or not the record has come', () => {
	authStore.signIn({ access_token: tokenFor('7') });
	expect(authStore.userId).toBe('7');
	authStore.setUser(ada);
	expect(authStore.userId).toBe('7');
	authStore.clearAuth();
	expect(authStore.userId).toBeNull();
});

test('state of one user is reset when another comes, not when a token is renewed', () => {
	authStore.signIn({ access_token: tokenFor('a'), refresh_token: 'of-a' });
	authStore.setUser(ada);
	const reset = vi.fn();
	const stop = authStore.onUserChange(reset);
	authStore.setTokens({ access_token: tokenFor('a', 7200) });
	expect(reset).not.toHaveBeenCalled();
	expect(authStore.refreshToken).toBe('of-a');
	authStore.signIn({ access_token: tokenFor('b') });
	expect(reset).toHaveBeenCalledOnce();
	expect(authStore).toMatchObject({ user: null, refreshToken: null });
	authStore.setUser(ada);
	// The cookie was renewed for whoever signed in last
	authStore.setTokens({ access_token: tokenFor('c') });
	expect(reset).toHaveBeenCalledTimes(2);
	expect(authStore).toMatchObject({ user: null, userId: 'c' });
	stop();
});
