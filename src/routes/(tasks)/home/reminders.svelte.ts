import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { isMissing } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { Reminder } from '#lib/tasks/dashboard.ts';
import { parseTime } from '#lib/time.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';

const timeOf = ({ scheduled_for }: Reminder) => parseTime(scheduled_for)?.getTime() ?? 0;

export function reminderDueText(reminder: Reminder, now = Date.now()): string {
	const ahead = timeOf(reminder) - now;
	if (ahead < 0) return 'Overdue';
	const minutes = Math.round(ahead / 60_000);
	if (minutes < 60) return `Due in ${minutes}m`;
	const hours = Math.round(ahead / 3600_000);
	if (hours < 24) return `Due in ${hours}h`;
	const days = Math.round(ahead / (24 * 3600_000));
	return days === 1 ? 'Due tomorrow' : `Due in ${days} days`;
}

/** Where what a reminder is about can be found. */
export function reminderLink({ related_entity_type: type, related_entity_id: id }: Reminder) {
	if (id) {
		if (type === 'task') return path`/tasks/${id}`;
		if (type === 'meeting') return path`/meeting/${id}`;
		if (type === 'document') return path`/documents/${id}`;
	}
	return '/flow';
}

function tomorrowMorning(): string {
	const time = new Date();
	time.setDate(time.getDate() + 1);
	time.setHours(9, 0, 0, 0);
	return time.toISOString();
}

/** The reminders on the home page. One that couldn't be changed stays as it was. */
export class Reminders {
	list = $state.raw<Reminder[]>([]);
	#userId = authStore.userId;

	constructor(list: Reminder[]) {
		this.list = list;
	}

	async snooze(reminder: Reminder) {
		try {
			const moved = await apiClient.patch<Reminder>(
				path`/api/v1/reminders/${reminder.id}/reschedule`,
				{ scheduled_for: tomorrowMorning() }
			);
			this.list = this.list
				.map((one) => (one.id === reminder.id ? { ...one, ...moved } : one))
				.sort((a, b) => timeOf(a) - timeOf(b));
		} catch (error) {
			this.#fail('snooze', reminder, error);
		}
	}

	async dismiss(reminder: Reminder) {
		try {
			await apiClient.patch(path`/api/v1/reminders/${reminder.id}/dismiss`, null);
			this.#remove(reminder);
		} catch (error) {
			this.#fail('dismiss', reminder, error);
		}
	}

	#remove({ id }: Reminder) {
		this.list = this.list.filter((one) => one.id !== id);
	}

	/** Says so wherever somebody is by then. One that is gone already needs nothing more. */
	#fail(action: 'snooze' | 'dismiss', reminder: Reminder, error: unknown) {
		if (this.#userId !== authStore.userId) return;
		if (isMissing(error)) return this.#remove(reminder);
		console.error(`Failed to ${action} reminder:`, error);
		toastStore.add(`Could not ${action} “${reminder.message}”.`, 'error');
	}
}
