import { track } from '../tracker.ts';
import { local } from '../storage.ts';
import { PROMPT_SETTLED_KEY } from './keys.ts';
import { getNotificationPermission, isPushAvailable, isPushSubscribed } from './push.ts';

const DISMISS_COUNT_KEY = 'push_prompt_dismiss_count';
const DISMISSED_AT_KEY = 'push_prompt_dismissed_at';
/** Left by an earlier prompt that asked only once */
const LEGACY_KEY = 'push_notification_prompted';

const DAY_MS = 86_400_000;
/** How long the prompt stays away after the first and the second dismissal; the third is final */
const BACK_OFF_MS = [3 * DAY_MS, 14 * DAY_MS];

type Outcome = 'accepted' | 'denied' | 'failed' | 'dismissed';

const dismissCount = () => Number(local.get(DISMISS_COUNT_KEY)) || 0;

export const hasLegacyPromptFlag = (): boolean => local.get(LEGACY_KEY) === 'true';

/** Whether the user has been asked about notifications, whatever the answer */
export const wasPushPromptAnswered = (): boolean =>
	local.get(PROMPT_SETTLED_KEY) === 'true' || dismissCount() > 0 || hasLegacyPromptFlag();

export async function shouldShowPushPrompt(): Promise<boolean> {
	const permission = getNotificationPermission();
	if (permission === 'denied' || local.get(PROMPT_SETTLED_KEY) === 'true') return false;
	if (!(await isPushAvailable())) return false;
	if (permission === 'granted' && (await isPushSubscribed())) return false;

	if (hasLegacyPromptFlag()) {
		if (local.get(DISMISS_COUNT_KEY) === null) {
			local.set(DISMISS_COUNT_KEY, '1');
			local.set(DISMISSED_AT_KEY, '0');
		}
		local.remove(LEGACY_KEY);
	}

	const dismissals = dismissCount();
	if (dismissals === 0) return true;
	const backOff = BACK_OFF_MS[dismissals - 1] ?? Infinity;
	return Date.now() - Number(local.get(DISMISSED_AT_KEY)) >= backOff;
}

export function recordPromptShown() {
	report('shown', dismissCount());
}

export function recordPromptOutcome(outcome: Outcome) {
	const dismissals = dismissCount();
	if (outcome === 'dismissed') {
		local.set(DISMISS_COUNT_KEY, String(dismissals + 1));
		local.set(DISMISSED_AT_KEY, String(Date.now()));
	} else local.set(PROMPT_SETTLED_KEY, 'true');
	local.remove(LEGACY_KEY);
	report(outcome, dismissals);
}

function report(event: Outcome | 'shown', prior_dismissals: number) {
	track(`push-prompt-${event}`, { prior_dismissals, permission: getNotificationPermission() });
}
