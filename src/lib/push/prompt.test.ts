import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordPromptOutcome, shouldShowPushPrompt } from './prompt.ts';

const DAY_MS = 86_400_000;
const NOW = 100 * DAY_MS;
const track = vi.fn();

/** A browser that offers push, with or without a subscription */
function browser(permission: NotificationPermission, subscribed = false) {
	vi.stubGlobal('Notification', { permission });
	vi.stubGlobal('PushManager', class {});
	const pushManager = { getSubscription: async () => (subscribed ? {} : null) };
	vi.stubGlobal('navigator', {
		userAgent: 'Firefox',
		serviceWorker: { getRegistration: async () => ({ pushManager }) }
	});
}

beforeEach(() => {
	localStorage.clear();
	vi.useFakeTimers({ now: NOW });
	vi.stubGlobal('umami', track);
	browser('default');
});
afterEach(() => {
	vi.unstubAllGlobals();
	vi.useRealTimers();
	track.mockClear();
});

test.each([
	{ dismissals: 0, ago: 0, shows: true },
	{ dismissals: 1, ago: 3 * DAY_MS - 1, shows: false },
	{ dismissals: 1, ago: 3 * DAY_MS, shows: true },
	{ dismissals: 2, ago: 13 * DAY_MS, shows: false },
	{ dismissals: 2, ago: 14 * DAY_MS, shows: true },
	{ dismissals: 3, ago: NOW, shows: false }
])('after $dismissals dismissals, the last $ago ms ago: $shows', async (row) => {
	vi.setSystemTime(NOW - row.ago);
	for (let i = 0; i < row.dismissals; i++) recordPromptOutcome('dismissed');
	vi.setSystemTime(NOW);
	expect(await shouldShowPushPrompt()).toBe(row.shows);
});

test.each([
	{ permission: 'denied', subscribed: false, shows: false },
	{ permission: 'granted', subscribed: true, shows: false },
	{ permission: 'granted', subscribed: false, shows: true }
] as const)('permission $permission, subscribed $subscribed: $shows', async (row) => {
	browser(row.permission, row.subscribed);
	expect(await shouldShowPushPrompt()).toBe(row.shows);
});

test.each(['accepted', 'denied', 'failed'] as const)('%s settles the question', async (outcome) => {
	recordPromptOutcome('dismissed');
	recordPromptOutcome(outcome);
	vi.setSystemTime(NOW + 99 * DAY_MS);
	expect(await shouldShowPushPrompt()).toBe(false);
	expect(track.mock.calls).toEqual([
		['push-prompt-dismissed', { prior_dismissals: 0, permission: 'default' }],
		[`push-prompt-${outcome}`, { prior_dismissals: 1, permission: 'default' }]
	]);
});

test.each([
	{ stored: null, count: '1', shows: true },
	{ stored: '2', count: '2', shows: false }
])('an answer to the old prompt counts as one dismissal, unless $stored are known', async (row) => {
	localStorage.setItem('push_notification_prompted', 'true');
	if (row.stored) {
		localStorage.setItem('push_prompt_dismiss_count', row.stored);
		localStorage.setItem('push_prompt_dismissed_at', String(NOW));
	}
	expect(await shouldShowPushPrompt()).toBe(row.shows);
	expect(localStorage.getItem('push_prompt_dismiss_count')).toBe(row.count);
	expect(localStorage.getItem('push_notification_prompted')).toBeNull();
});
