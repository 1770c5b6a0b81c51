import { SvelteMap } from 'svelte/reactivity';
import type { Contract } from '#lib/documents/contract.ts';
import { getMeeting } from '#lib/meetings/meeting-requests.ts';

type Named = { title?: string | null; name?: string | null };

/** What the meetings are called that contracts came from. The list doesn't wait for them. */
export class MeetingLabels {
	#labels = new SvelteMap<number, string>();
	#asked = new Set<number>();
	#getMeeting: (id: string) => Promise<Named>;

	constructor(request: (id: string) => Promise<Named> = getMeeting) {
		this.#getMeeting = request;
	}

	of = (id: number) => this.#labels.get(id) ?? `Meeting ${id}`;

	/** Asks once for each meeting, also for one that can't be loaded. */
	async load(contracts: Contract[]): Promise<void> {
		const ids = new Set(contracts.flatMap(({ meeting_id }) => meeting_id || []));
		await Promise.all([...ids.difference(this.#asked)].map((id) => this.#ask(id)));
	}

	async #ask(id: number) {
		this.#asked.add(id);
		try {
			const { title, name } = await this.#getMeeting(String(id));
			const label = title || name;
			if (label) this.#labels.set(id, label);
		} catch (error) {
			console.error(`Failed to load meeting ${id}:`, error);
		}
	}
}
