import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../auth/auth-state.svelte.ts';
import { toastStore } from '../ui/toasts.svelte.ts';
import type { Atom } from './atoms/atom.ts';
import { CaptureForm } from './capture-form.svelte.ts';
import type { CaptureInput, CaptureOutcome } from './outbox/outbox.ts';

const atoms = [{ id: '1' }, { id: '2' }] as Atom[];
const processed: CaptureOutcome = { kind: 'processed', atoms, backupId: '7' };
const stored: CaptureOutcome = { kind: 'stored', backupId: '7', detail: 'still processing' };
const saved: CaptureOutcome = { kind: 'saved-on-device', clientCaptureId: 'a' };
const refused = (status: number, error: string): CaptureOutcome => ({
	kind: 'refused',
	clientCaptureId: 'a',
	status,
	error
});

let heard: [string, Atom[]][];
const onCompleted = (event: Event) =>
	heard.push([event.type, (event as CustomEvent<{ atoms: Atom[] }>).detail.atoms]);

beforeEach(() => {
	heard = [];
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.spyOn(console, 'warn').mockImplementation(() => {});
	window.addEventListener('capture-completed', onCompleted);
	for (const { id } of toastStore.toasts) toastStore.remove(id);
});
afterEach(() => window.removeEventListener('capture-completed', onCompleted));

function formWith(submit: (input: CaptureInput) => Promise<CaptureOutcome>, flushed = [saved]) {
	const form = new CaptureForm(onCompleted, { submit, flush: async () => flushed });
	form.text = '  Water the plants ';
	return form;
}

const toasts = () =>
	toastStore.toasts.map(({ type, duration, message }) => [type, duration, message]);

test.each([
	[processed, 'success', 5000, 'Capture processed successfully'],
	[stored, 'info', 8000, "Saved. It's still being processed and will appear in Flow."],
	[saved, 'info', 8000, "Saved on this device. We'll send it when the connection is back."],
	[refused(413, 'Too large'), 'error', 8000, 'Audio too long. Please try a shorter recording.'],
	[refused(409, 'Not now'), 'error', 8000, 'Not now'],
	[new Error(''), 'error', 8000, 'Failed to process capture']
])('%j is told as a toast', async (outcome, ...toast) => {
	const submit = vi.fn(async () => {
		if (outcome instanceof Error) throw outcome;
		return outcome;
	});
	const form = formWith(submit);
	await form.submitText();
	expect(submit.mock.calls).toEqual([[{ mode: 'text', text: 'Water the plants' }]]);
	expect(toasts()).toEqual([toast]);
	expect(form.text).toBe(toast[0] === 'error' ? '  Water the plants ' : '');
	expect(form.busyLabel).toBe('');
	expect(heard).toEqual(
		outcome === processed
			? [
					['captured', atoms],
					['capture-completed', atoms]
				]
			: []
	);
});

test.each([
	[[saved, refused(409, 'Not now')], [], []],
	[[stored], ['Sent 1 saved capture.'], [['capture-completed', []]]],
	[[processed, saved, stored], ['Sent 2 saved captures.'], [['capture-completed', []]]]
])('a flush that ends in %j', async (outcomes, messages, events) => {
	await formWith(async () => saved, outcomes).flush();
	expect(toasts().map(([, , message]) => message)).toEqual(messages);
	expect(heard).toEqual(events);
});

test.each([
	[{ id: 7, username: 'ada' }, 7],
	[null, undefined]
])('a recording that ends with the sign-in of %j waits for nobody else', async (user, userId) => {
	authStore.signIn({ access_token: 'a.b.c' });
	authStore.setUser(user);
	const submit = vi.fn(async (_input: CaptureInput) => saved);
	const form = formWith(submit);
	authStore.signIn({ access_token: 'd.e.f' });
	await form.submitVoice(new Blob(['sound']));
	expect(submit.mock.calls.map(([input]) => input.userId)).toEqual(userId ? [userId] : []);
	expect(toasts()).toEqual([]);
});

function signInAs(id: number) {
	authStore.signIn({ access_token: `${id}.b.c` });
	authStore.setUser({ id, username: 'ada' });
}

function nextPanel(submit: (input: CaptureInput) => Promise<CaptureOutcome> = async () => saved) {
	const form = new CaptureForm(onCompleted, { submit, flush: async () => [] });
	void form.arrive();
	return form;
}

test('typed text outlives its panel and waits for its owner', () => {
	signInAs(7);
	const form = formWith(async () => saved);
	signInAs(8);
	form.leave();
	expect(nextPanel().text).toBe('');
	signInAs(7);
	expect(nextPanel().text).toBe('  Water the plants ');
	localStorage.setItem('unsent_thought_7', '{"text":5}');
	expect(nextPanel().text).toBe('');
});

test('a refused thought keeps its id while it stays the same, also in the next panel', async () => {
	signInAs(7);
	const outcomes = [refused(409, 'Not now'), refused(409, 'Not now'), saved, saved];
	const submit = vi.fn(async (_input: CaptureInput) => outcomes.shift()!);
	const form = formWith(submit);
	await form.submitText();
	form.leave();
	const next = nextPanel(submit);
	await next.submitText();
	await next.submitText();
	next.text = 'Water the plants';
	await next.submitText();
	const ids = submit.mock.calls.map(([input]) => input.clientCaptureId);
	expect(ids).toEqual([undefined, 'a', 'a', undefined]);
});
