import { patchToBackend } from '#lib/api/named.ts';
import { getTimeZone } from '#lib/auth/tokens.ts';
import { recordPromptOutcome } from '#lib/push/prompt.ts';
import { enablePush } from '#lib/push/push.ts';
import { local } from '#lib/storage.ts';

export type ReminderTime = '08:00' | '13:00' | '19:00';

export function reminderTimeAt(hour: number): ReminderTime {
	if (hour < 12) return '08:00';
	return hour < 17 ? '13:00' : '19:00';
}

/** What a device needs before it can remind anybody. */
export type ReminderObstacle = 'too-old' | 'not-installed' | null;

/** Only iOS has any: it knows notifications of web pages since 16.4, on the home screen alone. */
export function reminderObstacle(userAgent: string, standalone: boolean): ReminderObstacle {
	if (!/iPad|iPhone|iPod/.test(userAgent)) return null;
	const [, major = 0, minor = 0] = (/OS (\d+)_(\d+)/.exec(userAgent) ?? []).map(Number);
	if (major < 16 || (major === 16 && minor < 4)) return 'too-old';
	return standalone ? null : 'not-installed';
}

const savePreference = (time: ReminderTime) =>
	patchToBackend('users/me', { preferred_checkin_time: time, timezone: getTimeZone() });

/** The offer of a daily reminder. Whatever the answer, the chosen time is kept for later. */
export class Reminder {
	time: ReminderTime;
	busy = $state(false);
	refused = $state(false);
	/** Nothing more is asked; the wizard may finish */
	decided = $state(false);
	on = $state(false);
	#requests: {
		enablePush: typeof enablePush;
		recordPromptOutcome: typeof recordPromptOutcome;
		savePreference: (time: ReminderTime) => Promise<unknown>;
	};

	constructor(now = new Date(), requests = { enablePush, recordPromptOutcome, savePreference }) {
		this.time = $state(reminderTimeAt(now.getHours()));
		this.#requests = requests;
	}

	async enable() {
		if (this.busy) return;
		this.busy = true;
		this.refused = false;
		try {
			this.on = await this.#requests.enablePush();
			this.#requests.recordPromptOutcome(this.on ? 'accepted' : 'denied');
		} catch (error) {
			console.error('[STEP5] Push notification error:', error);
			this.#requests.recordPromptOutcome('failed');
		}
		this.#savePreference();
		this.refused = !this.on;
		this.decided ||= this.refused;
		this.busy = false;
	}

	skip() {
		local.set('onboarding_notification_skipped', 'true');
		this.#requests.recordPromptOutcome('dismissed');
		this.#savePreference();
		this.decided = true;
	}

	#savePreference() {
		this.#requests
			.savePreference(this.time)
			.catch((error) => console.error('[STEP5] Failed to save check-in time preference:', error));
	}
}
