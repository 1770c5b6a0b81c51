import { SvelteMap, SvelteSet } from 'svelte/reactivity';
import * as atomRequests from './atom-requests.ts';
import type { AtomBranch, AtomDirection, DirectionsAnswer } from './atom.ts';
import { isActive, provisionalBranch } from './branches.ts';
import { messageOf } from '#lib/api/refusal.ts';

export type DirectionsState = {
	atomId: string;
	directions: AtomDirection[];
	selectedIds: Set<string>;
	refinementRound: number;
	refinementContext: string;
	loading: boolean;
	error: string | null;
};

/** Ways in which the backend could go on with an atom, and the work that it does in them. */
export class AtomDirections {
	/** By atom id */
	directionsMap = new SvelteMap<string, DirectionsState>();
	branchesMap = new SvelteMap<string, AtomBranch[]>();
	readonly activeAtomIds = $derived(
		[...this.branchesMap]
			.filter(([, branches]) => branches.some(isActive))
			.map(([atomId]) => atomId)
	);
	activeBranchChat = $state.raw<{ atomId: string; branchId: string } | null>(null);
	#requests: typeof atomRequests;

	constructor(requests = atomRequests) {
		this.#requests = requests;
	}

	hasActiveBranches(atomId: string): boolean {
		return this.activeAtomIds.includes(atomId);
	}

	async loadDirections(atomId: string) {
		const known = this.directionsMap.get(atomId);
		this.directionsMap.set(atomId, {
			atomId,
			directions: [],
			selectedIds: new SvelteSet(),
			refinementRound: 0,
			refinementContext: '',
			...known,
			loading: true,
			error: null
		});
		await this.#receive(atomId, 'Failed to load directions', () =>
			this.#requests.findDirections(atomId)
		);
	}

	async refineDirections(atomId: string, context: string) {
		if (!this.directionsMap.has(atomId)) return;
		this.#patch(atomId, { loading: true, error: null, refinementContext: context });
		await this.#receive(
			atomId,
			'Failed to refine directions',
			() => this.#requests.findDirections(atomId, context),
			{ selectedIds: new SvelteSet() }
		);
	}

	toggleDirectionSelection(atomId: string, directionId: string) {
		const selectedIds = new SvelteSet(this.directionsMap.get(atomId)?.selectedIds);
		if (!selectedIds.delete(directionId)) selectedIds.add(directionId);
		this.#patch(atomId, { selectedIds });
	}

	/** Shows the work as begun at once; a refusal brings back what was there before. */
	async allowDirections(atomId: string, directionIds: string[]): Promise<AtomBranch[]> {
		const earlier = this.branchesMap.get(atomId);
		const known = this.directionsMap.get(atomId)?.directions ?? [];
		const provisional = directionIds.map((id) =>
			provisionalBranch(
				id,
				known.find((other) => other.id === id)
			)
		);
		this.branchesMap.set(atomId, provisional);
		try {
			const { branches } = await this.#requests.allowDirections(atomId, directionIds);
			this.branchesMap.set(atomId, branches);
			this.directionsMap.delete(atomId);
			return branches;
		} catch (failure) {
			if (this.branchesMap.get(atomId) === provisional) {
				if (earlier) this.branchesMap.set(atomId, earlier);
				else this.branchesMap.delete(atomId);
			}
			throw failure;
		}
	}

	async loadBranches(atomId: string) {
		try {
			this.branchesMap.set(atomId, await this.#requests.listBranches(atomId));
		} catch (failure) {
			console.error('[FlowStore] Failed to load branches:', failure);
		}
	}

	openBranchChat(atomId: string, branchId: string) {
		this.activeBranchChat = { atomId, branchId };
	}

	closeBranchChat() {
		this.activeBranchChat = null;
	}

	async #receive(
		atomId: string,
		fallback: string,
		find: () => Promise<DirectionsAnswer>,
		more: Partial<DirectionsState> = {}
	) {
		try {
			const { directions, refinement_round } = await find();
			this.#patch(atomId, {
				directions,
				refinementRound: refinement_round || 0,
				loading: false,
				...more
			});
		} catch (failure) {
			this.#patch(atomId, { error: messageOf(failure, fallback), loading: false });
		}
	}

	#patch(atomId: string, change: Partial<DirectionsState>) {
		const state = this.directionsMap.get(atomId);
		if (state) this.directionsMap.set(atomId, { ...state, ...change });
	}
}
