import { loginRedirect } from '#lib/api/fetch-with-auth.ts';
import { ApiError, messageOf } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { readStoredAuth } from '#lib/auth/tokens.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { AtomDirections } from './atom-directions.svelte.ts';
import * as atomRequests from './atom-requests.ts';
import type { Atom, SuggestedAction } from './atom.ts';
import { GuideChat } from '../guide/guide-chat.svelte.ts';

export type FlowTab = 'active' | 'captured' | 'all';

export type RetranscribeSummary = { atomCount: number; staleReferences: number };

export type AtomTip = { label: string; prompt: string };

/** The signed-in user's atoms, and what can be done with them. */
export class FlowStore {
	readonly atomsLimit = 50;
	atomsOffset = $state(0);
	error = $state<string | null>(null);
	activeTab = $state<FlowTab>('active');
	captureCollapsed = $state(false);
	#underWay = $state(0);
	#atoms = new OptimisticList<Atom>();
	/** How many atoms the backend has beyond the last page */
	#beyond = $state(0);
	/** How many atoms were listed up to the end of the last page when it came */
	#reached = 0;
	/** A reload that was asked for while something else was under way */
	#nextLoad?: PromiseWithResolvers<void>;
	#requests: typeof atomRequests;
	#directions: AtomDirections;
	#guide: GuideChat;

	readonly loading = $derived(this.#underWay > 0);
	readonly allAtoms = $derived(this.#atoms.shown);
	readonly atomsTotal = $derived(this.allAtoms.length + this.#beyond);
	readonly #tabs = $derived.by(() => groupByTab(this.allAtoms, this.#directions.activeAtomIds));
	readonly activeAtoms = $derived(this.#tabs.active);
	readonly capturedAtoms = $derived(this.#tabs.captured);
	readonly filteredAtoms = $derived(this.#tabs[this.activeTab]);
	readonly tabCounts = $derived({
		active: this.activeAtoms.length,
		captured: this.capturedAtoms.length,
		all: this.allAtoms.length
	});

	constructor(requests = atomRequests) {
		this.#requests = requests;
		this.#directions = $state.raw(new AtomDirections(requests));
		this.#guide = $state.raw(new GuideChat(this));
		authStore.onUserChange(() => this.#reset());
	}

	get atoms() {
		return this.filteredAtoms;
	}
	get directions() {
		return this.#directions;
	}
	get branchesMap() {
		return this.#directions.branchesMap;
	}
	get guide() {
		return this.#guide;
	}

	async loadAtoms() {
		if (this.loading) return (this.#nextLoad ??= Promise.withResolvers<void>()).promise;
		await this.#whileLoading('Failed to load atoms', async () => {
			this.atomsOffset = 0;
			if (this.getAuthToken()) return this.#loadPage(0, false);
			authStore.clearAuth();
			location.assign('/login');
		});
	}

	async loadMoreAtoms() {
		if (this.loading || this.allAtoms.length >= this.atomsTotal) return;
		await this.#whileLoading('Failed to load more atoms', async () => {
			this.requireSignIn();
			// What has left the list since has moved the rest of it forward
			const gone = this.#reached - this.allAtoms.length;
			await this.#loadPage(Math.max(0, this.atomsOffset + this.atomsLimit - gone), true);
		});
	}

	async advanceAtom(id: string) {
		await this.#work(id, 'start', 'Start', 'Failed to advance atom', {
			status: 'committed',
			guide_outcome: { action: 'start' },
			guide_outcome_label: 'Started'
		});
	}

	async completeAtom(id: string) {
		await this.#work(id, 'complete', 'Complete', 'Failed to complete atom', {
			status: 'completed',
			guide_outcome: { action: 'complete' },
			guide_outcome_label: 'Completed'
		});
	}

	/** Answers whether it was archived. */
	async archiveAtom(id: string, note?: string): Promise<boolean> {
		const archive = action('archive', 'Archive', note ? { note } : {});
		return this.#finish(id, 'Failed to archive atom', () => this.#requests.commitAtom(id, archive));
	}

	async deleteAtom(id: string) {
		await this.#finish(id, 'Failed to delete atom', () => this.#requests.deleteAtom(id));
	}

	async createTaskFromAtom(id: string, when?: string) {
		const task = action('task', 'Create Task', when ? { when } : {});
		await this.#finish(id, 'Failed to create task', () => this.#requests.commitAtom(id, task));
	}

	async createNoteFromAtom(id: string) {
		const note = action('note', 'Create Note');
		await this.#finish(id, 'Failed to create note', () => this.#requests.commitAtom(id, note));
	}

	/** Hands its failure to the caller, who shows it beside the recording. */
	async retranscribeAtom(
		id: string,
		backupId: string,
		language: string
	): Promise<RetranscribeSummary> {
		this.error = null;
		const { signInId } = authStore;
		const result = await this.#requests.recoverCapture(backupId, language);
		if (signInId === authStore.signInId) {
			for (const replaced of result.superseded_atom_ids ?? []) this.removeAtom(replaced);
			this.removeAtom(id);
			await this.loadAtoms();
		}
		return {
			atomCount: result.atoms?.length ?? 0,
			staleReferences: result.stale_reference_count ?? 0
		};
	}

	removeAtom(id: string) {
		void this.#atoms.remove(id, async () => {});
	}

	hasActiveBranches(id: string): boolean {
		return this.#directions.hasActiveBranches(id);
	}

	setTab(tab: FlowTab) {
		this.activeTab = tab;
	}

	toggleCapture() {
		this.captureCollapsed = !this.captureCollapsed;
	}

	/** The capture bar always starts open. */
	initializeCaptureState(_collapsed?: boolean) {
		this.captureCollapsed = false;
	}

	generateTips(atom: Atom): AtomTip[] {
		return tips[atom.atom_type] ?? [];
	}

	getAuthToken(): string | null {
		try {
			const { token } = readStoredAuth();
			if (typeof token === 'string' && token) return token;
		} catch (failure) {
			if (failure instanceof SyntaxError) {
				console.error('[FlowStore] Failed to parse auth data:', failure);
				return null;
			}
		}
		// Full or forbidden storage holds no sign-in, though there is one
		return authStore.token;
	}

	requireSignIn() {
		if (!this.getAuthToken()) throw new Error('Authentication required');
	}

	/** Answers whether it worked, and shows a failure unless the person whom it concerns has gone. */
	async attempt(fallback: string, work: () => Promise<void>): Promise<boolean> {
		const { signInId } = authStore;
		try {
			await work();
			return true;
		} catch (failure) {
			if (signInId !== authStore.signInId) return false;
			console.error(`[FlowStore] ${fallback}:`, failure);
			this.error = messageOf(failure, fallback);
			return false;
		}
	}

	async #whileLoading(fallback: string, work: () => Promise<void>) {
		const { signInId } = authStore;
		this.#underWay++;
		this.error = null;
		await this.attempt(fallback, work);
		if (signInId !== authStore.signInId) return;
		this.#underWay--;
		if (this.loading || !this.#nextLoad) return;
		const { resolve } = this.#nextLoad;
		this.#nextLoad = undefined;
		await this.loadAtoms();
		resolve();
	}

	async #loadPage(offset: number, more: boolean) {
		const { signInId } = authStore;
		await this.#atoms.load(async () => {
			const page = await this.#requests.listAtoms(this.atomsLimit, offset).catch((failure) => {
				// The sign-in may have ended before the request left, when nobody leads to the login page
				if (failure instanceof ApiError && failure.status === 401 && !this.getAuthToken())
					loginRedirect();
				throw failure;
			});
			if (signInId !== authStore.signInId) return;

			const held = more ? this.#atoms.saved : [];
			const total = page.total ?? (more ? this.atomsTotal : 0);
			this.#atoms.saved = [...held, ...atomRequests.unlisted(page.items, held)];
			this.#beyond = Math.max(0, total - offset - page.items.length);
			this.#reached = this.#atoms.saved.length;
			this.atomsOffset = offset;
		});
	}

	/** A next step that the list shows at once. */
	async #work(id: string, kind: string, label: string, fallback: string, change: Partial<Atom>) {
		await this.attempt(fallback, () =>
			this.#atoms.edit(id, change, () => this.#requests.commitAtom(id, action(kind, label)))
		);
	}

	/** A last step: the atom leaves the list at once, and comes back when it is refused. */
	async #finish(id: string, fallback: string, request: () => Promise<void>): Promise<boolean> {
		this.error = null;
		return this.attempt(fallback, async () => {
			this.requireSignIn();
			await this.#atoms.remove(id, request);
		});
	}

	#reset() {
		this.#guide.closeGuide();
		this.#guide = new GuideChat(this);
		this.#directions = new AtomDirections(this.#requests);
		this.#atoms.saved = [];
		this.#beyond = 0;
		this.#reached = 0;
		this.atomsOffset = 0;
		this.#underWay = 0;
		this.#nextLoad?.resolve();
		this.#nextLoad = undefined;
		this.error = null;
		this.activeTab = 'active';
		this.captureCollapsed = false;
	}
}

function groupByTab(all: Atom[], worked: string[]): Record<FlowTab, Atom[]> {
	const isActive = ({ id, status, guide_outcome }: Atom) =>
		status === 'committed' || !!guide_outcome || worked.includes(id);
	const isWaiting = ({ status }: Atom) => status === 'captured' || status === 'clarified';
	return {
		active: all.filter(isActive),
		captured: all.filter((atom) => isWaiting(atom) && !isActive(atom)),
		all
	};
}

const action = (kind: string, label: string, args: SuggestedAction['args'] = {}) => ({
	kind,
	label,
	score: 1,
	args
});

const research = { label: 'research this', prompt: 'Help me research this topic' };

const tips: Record<string, AtomTip[]> = {
	task: [
		{ label: 'schedule tomorrow', prompt: 'Schedule this for tomorrow' },
		{ label: 'do 15m prep', prompt: 'I need 15 minutes to prep for this' }
	],
	question: [research],
	research: [research]
};

export const flowStore = new FlowStore();
