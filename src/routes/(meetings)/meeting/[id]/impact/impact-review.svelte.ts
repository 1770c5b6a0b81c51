import { messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { fetchMeetingInsights, reviewImpactProposal } from '#lib/meetings/insight-requests.ts';
import { isUnreviewed, type ImpactProposal } from '#lib/meetings/insights.ts';

type Id = ImpactProposal['id'];

/** What a meeting suggests to change, and what somebody makes of it. */
export class ImpactReview {
	readonly insights: Latest<Awaited<ReturnType<typeof fetchMeetingInsights>>>;
	#editing = $state.raw<Id>();
	text = $state('');
	#saving = $state.raw<Id[]>([]);
	error = $state('');

	#meetingId: string;
	#review: typeof reviewImpactProposal;

	constructor(meetingId: string, fetch = fetchMeetingInsights, review = reviewImpactProposal) {
		this.#meetingId = meetingId;
		this.#review = review;
		this.insights = new Latest(() => fetch(meetingId));
	}

	load = async (): Promise<void> => {
		this.error = '';
		await this.insights.load();
	};

	isEditing = ({ id }: ImpactProposal) => this.#editing === id;
	isSaving = ({ id }: ImpactProposal) => this.#saving.includes(id);

	edit(proposal: ImpactProposal) {
		this.#editing = proposal.id;
		this.text = proposal.detail || proposal.title;
	}

	cancel = () => {
		this.#editing = undefined;
	};

	async review(proposal: ImpactProposal, state: 'accepted' | 'rejected' | 'edited'): Promise<void> {
		if (this.isSaving(proposal)) return;
		const { id, review_path: reviewPath } = proposal;
		const detail = this.text.trim() || proposal.detail || proposal.title;
		this.#saving = [...this.#saving, id];
		this.error = '';
		try {
			const editedPatch = state === 'edited' ? { detail } : undefined;
			const answer = await this.#review(this.#meetingId, id, { state, editedPatch, reviewPath });
			this.#take(id, { ...answer, state });
			if (this.isEditing(proposal)) this.cancel();
		} catch (error) {
			this.error = messageOf(error, 'Could not save this review');
		} finally {
			this.#saving = this.#saving.filter((other) => other !== id);
		}
	}

	#take(id: Id, change: Partial<ImpactProposal>) {
		const insights = this.insights.data;
		if (!insights) return;
		const impact_proposals = insights.impact_proposals.map((proposal) =>
			proposal.id === id ? { ...proposal, ...change } : proposal
		);
		const unreviewed = impact_proposals.filter(isUnreviewed).length;
		this.insights.data = {
			...insights,
			impact_proposals,
			counts: { ...insights.counts, unreviewed }
		};
	}
}
