import { copyText } from '#lib/clipboard.ts';
import { createSaveState } from '#lib/ui/messages/save-state.svelte.ts';
import type { TeamRole } from './team.ts';

export const DONE_MS = 3000;

export const roles = (['Member', 'Admin'] as const).map((role) => ({ value: role, label: role }));

export type Invitee = { email: string; role: TeamRole };

/** The ways for others into a team: by mail and by link. */
export abstract class Invitation {
	abstract readonly fields: Invitee;
	abstract readonly sending: ReturnType<typeof createSaveState>;
	/** Empty until it is known */
	link = $state('');
	copying = createSaveState();

	abstract send(): void | Promise<void>;

	async copyLink(): Promise<boolean> {
		const copied = await copyText(this.link);
		if (copied) this.copying.succeed(DONE_MS);
		return copied;
	}
}
