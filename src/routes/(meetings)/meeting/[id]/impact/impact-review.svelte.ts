import { messageOf } from '#lib/api/refusal.ts';
import { aside } from '#lib/api/aside.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { fetchMeetingInsights, reviewImpactProposal } from '#lib/meetings/insight-requests.ts';
import { isUnreviewed, type ImpactProposal } from '#lib/meetings/insights.ts';
import { TextInPlace } from '../text-in-place.svelte.ts';

type Id = ImpactProposal['id'];

/** What a meeting suggests to change, and what somebody makes of it. */
export class ImpactReview {
	readonly insights: Latest<Awaited<ReturnType<typeof fetchMeetingInsights>>>;
	/** Another wording of a proposal */
	readonly wording: TextInPlace;
	#saving = $state.raw<Id[]>([]);
	error = $state('');

	#meetingId: string;
	#review: typeof reviewImpactProposal;

	constructor(meetingId: string, fetch = fetchMeetingInsights, review = reviewImpactProposal) {
		this.#meetingId = meetingId;
		this.wording = new TextInPlace(`unsent_proposal_${meetingId}`, (place) => {
			const proposal = this.#find(place);
			return !!proposal && isUnreviewed(proposal);
		});
		this.#review = review;
		this.insights = new Latest(() => fetch(meetingId));
	}

	load = async (): Promise<void> => {
		this.error = '';
		await this.insights.load();
	};

	isSaving = ({ id }: ImpactProposal) =>
		this.#saving.includes(id) || (this.wording.isAt(id) && this.wording.form.saving.busy);

	edit = ({ id, detail, title }: ImpactProposal) => this.wording.edit(id, detail || title);

	saveWording = (proposal: ImpactProposal) =>
		this.wording.form.send(async ({ text }) => {
			const detail = text.trim() || proposal.detail || proposal.title;
			await this.#send(proposal, 'edited', { detail });
			return true;
		});

	async decide(proposal: ImpactProposal, state: 'accepted' | 'rejected'): Promise<void> {
		if (this.isSaving(proposal)) return;
		const { id } = proposal;
		this.#saving = [...this.#saving, id];
		this.error = '';
		try {
			await this.#send(proposal, state);
		} catch (error) {
			this.error = messageOf(error, 'Could not save this review');
		} finally {
			this.#saving = this.#saving.filter((other) => other !== id);
		}
	}

	async #send(
		{ id, review_path: reviewPath }: ImpactProposal,
		state: 'accepted' | 'rejected' | 'edited',
		editedPatch?: { detail: string }
	) {
		try {
			const answer = await this.#review(this.#meetingId, id, { state, editedPatch, reviewPath });
			this.#take(id, { ...answer, state });
		} catch (error) {
			// It may have been saved by an earlier try, or reviewed by somebody else
			await aside(this.insights.load(), false);
			if (this.#find(id)?.state !== state) throw error;
		}
	}

	#find = (id: Id) => this.insights.data?.impact_proposals.find((one) => one.id === id);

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
