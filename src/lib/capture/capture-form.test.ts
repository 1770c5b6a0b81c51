/*
 * Checks what becomes of a capture for the person who made it: the toast, the events, and whether
 * the text stays, goes or moves to another form. Forms here use real draft handling over a store
 * in memory, while the tests make up the outcome or the backend's answer. The sign-in before each
 * test has to precede the making of a form, which takes its user id when constructed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../auth/auth-state.svelte.ts';
import { toastStore } from '../ui/messages/toasts.svelte.ts';
import type { Atom } from './atoms/atom.ts';
import { deferred, json, tokenFor } from '../testing.ts';
import { CaptureForm, sendSavedCaptures } from './capture-form.svelte.ts';
import { createCaptureOutbox, type CaptureInput, type CaptureOutcome } from './outbox/outbox.ts';
import { memoryOutboxStore } from './outbox/storage.ts';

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
	signInAs('7');
});
afterEach(() => window.removeEventListener('capture-completed', onCompleted));

/** The outbox itself; only what the backend would answer is made up. */
function outboxWith(submit: (input: CaptureInput) => Promise<CaptureOutcome> = async () => saved) {
	const outbox = createCaptureOutbox({
		store: memoryOutboxStore(),
		fetch: () => Promise.reject(new Error('Not asked')),
		currentUserId: () => authStore.userId
	});
	// The given submit must follow the spread to win; the draft methods stay the outbox's own, so
	// forms that share it share one store.
	return { ...outbox, submit };
}

function openForm(outbox: ReturnType<typeof outboxWith>, text = '') {
	const form = new CaptureForm(onCompleted, outbox);
	// Text set before opening makes the form not free, so it asks for no draft. An empty form may
	// get one later, as open() isn't awaited.
	if (text) form.text = text;
	void form.open();
	return form;
}

const signInAs = (id: string) => authStore.signIn({ access_token: tokenFor(id) });

const toasts = () =>
	toastStore.toasts.map(({ type, duration, message }) => [type, duration, message]);

// A refusal ends in the same error toast as a submit that throws. Status 413 gets the form's own
// message instead of 'Too large', 409 keeps its text, and an error without a message falls back to
// the general one.
test.each([
	[processed, 'success', 5000, 'Capture processed successfully'],
	[stored, 'info', 8000, "Saved. It's still being processed and will appear in Flow."],
	[saved, 'info', 8000, "Saved on this device. We'll send it when the connection is back."],
	[
		{ kind: 'kept-in-page', clientCaptureId: 'a' } satisfies CaptureOutcome,
		'info',
		8000,
		"This device couldn't save it. Keep this page open until it is sent."
	],
	[refused(413, 'Too large'), 'error', 8000, 'Audio too long. Please try a shorter recording.'],
	[refused(409, 'Not now'), 'error', 8000, 'Not now'],
	[new Error(''), 'error', 8000, 'Failed to process capture']
])('%j is told as a toast', async (outcome, ...toast) => {
	const submit = vi.fn(async () => {
		if (outcome instanceof Error) throw outcome;
		return outcome;
	});
	const form = openForm(outboxWith(submit), '  Water the plants ');
	await form.submitText();
	expect(submit.mock.calls).toMatchObject([
		[{ mode: 'text', text: 'Water the plants', userId: '7' }]
	]);
	expect(toasts()).toEqual([toast]);
	// What is submitted is trimmed, but what stays after a refusal or failure is the text as
	// typed, outer spaces included.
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

// Processed and stored captures count as sent, so three outcomes with one saved give 2. With none
// sent there is neither toast nor event.
test.each([
	[[saved, refused(409, 'Not now')], [], []],
	[[stored], ['Sent 1 saved capture.'], [['capture-completed', []]]],
	[[processed, saved, stored], ['Sent 2 saved captures.'], [['capture-completed', []]]]
])('a flush that ends in %j', async (outcomes, messages, events) => {
	await sendSavedCaptures({ flush: async () => outcomes });
	expect(toasts().map(([, , message]) => message)).toEqual(messages);
	expect(heard).toEqual(events);
});

test('a recording that ends with the sign-in waits for its owner', async () => {
	const submit = vi.fn(async (_input: CaptureInput) => saved);
	const form = openForm(outboxWith(submit));
	// The form keeps the id 7 it was made with and submits under it; as 8 is signed in by then, no
	// toast appears.
	signInAs('8');
	await form.submitVoice(new Blob(['sound']));
	expect(submit.mock.calls).toMatchObject([[{ userId: '7' }]]);
	expect(toasts()).toEqual([]);
});

test('forms side by side have a thought each; a closed one leaves its own to the next', async () => {
	const outbox = outboxWith();
	const [page, dialog] = [openForm(outbox, 'Feed the owl'), openForm(outbox, 'Call Ada')];
	await dialog.close();
	const reopened = openForm(outbox);
	await vi.waitFor(() => expect(reopened.text).toBe('Call Ada'));
	// Overwrites the draft with an empty text; without this the last form would be offered 'Call
	// Ada' again.
	reopened.clear();
	await reopened.close();
	const last = openForm(outbox);
	await last.open();
	expect([page.text, last.text]).toEqual(['Feed the owl', '']);
});

test('the same words anew are a new capture; refused ones stay the same', async () => {
	const outcomes = [refused(409, 'Not now'), saved, saved];
	const submit = vi.fn(async (_input: CaptureInput) => outcomes.shift()!);
	const form = openForm(outboxWith(submit), 'Water the plants');
	// Refused, so the form keeps its text and id for the second try. That one is saved, which
	// gives the form a fresh id before the third.
	await form.submitText();
	await form.submitText();
	form.text = 'Water the plants';
	await form.submitText();
	const [first, again, anew] = submit.mock.calls.map(([input]) => input.clientCaptureId);
	expect(again).toBe(first);
	expect(anew).not.toBe(first);
});

test('a thought refused after its form was closed comes back in the one that is open by then', async () => {
	const answer = deferred<Response>();
	const outbox = createCaptureOutbox({
		store: memoryOutboxStore(),
		fetch: () => answer.promise,
		currentUserId: () => authStore.userId
	});
	const form = openForm(outbox, 'Water the plants');
	// Not awaited, so the form is busy while it closes and keeps hold of its draft until the
	// answer is in.
	const submitted = form.submitText();
	await form.close();
	const next = openForm(outbox);
	// The refusal makes the closed form let go of its draft and the open forms look again; the
	// empty `next` takes over text and error.
	answer.resolve(json({ detail: 'Too vague' }, 422));
	await submitted;
	await vi.waitFor(() => expect(next.text).toBe('Water the plants'));
	expect(next.error).toBe('Too vague');
});

test('what the backend couldn’t take goes out by itself once it can', async () => {
	vi.useFakeTimers();
	const answers: CaptureOutcome[] = [saved, processed];
	const flush = vi.fn(async () => [answers.shift()!]);
	const kept: CaptureOutcome = { kind: 'kept-in-page', clientCaptureId: 'a' };
	const form = openForm({ ...outboxWith(async () => kept), flush }, 'Call Ada');
	await form.submitText();
	expect(flush).not.toHaveBeenCalled();
	// Tries fall at 60 and 120 seconds, the second because the first flush still ends in a saved
	// capture. The async variant lets that flush settle, which must happen before the next timer
	// is set.
	await vi.advanceTimersByTimeAsync(121_000);
	expect(flush).toHaveBeenCalledTimes(2);
	expect(toasts().at(-1)).toContain('Sent 1 saved capture.');
	vi.useRealTimers();
});
