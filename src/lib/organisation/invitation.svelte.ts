import { copyText } from '#lib/clipboard.ts';
import { createSaveState } from '#lib/ui/save-state.svelte.ts';
import type { TeamRole } from './team.ts';

export const DONE_MS = 3000;

/** The ways for others into a team: by mail and by link. */
export abstract class Invitation {
	email = $state('');
	role = $state<TeamRole>('Member');
	/** Empty until it is known */
	link = $state('');
	sending = createSaveState();
	copying = createSaveState();

	abstract send(): void | Promise<void>;

	async copyLink(): Promise<boolean> {
		const copied = await copyText(this.link);
		if (copied) this.copying.succeed(DONE_MS);
		return copied;
	}
}
