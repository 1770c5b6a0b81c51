import { expect, onTestFinished, test, vi } from 'vitest';
import { ConnectionError } from '#lib/api/refusal.ts';
import { normalizeMeetingInsights } from '#lib/meetings/insights.ts';
import { formatMoment } from './format-moment.ts';
import { ImpactReview } from './impact-review.svelte.ts';

test.each([
	[undefined, 'Approx. moment'],
	[3725.4, '62:05'],
	[59.5, '1:00'],
	[-3, '0:00']
])('%s seconds read %s', (seconds, text) => expect(formatMoment(seconds)).toBe(text));

test('a review changes its own proposal, and a refused one nothing', async () => {
	const proposals = [
		{ id: 1, title: 'Show the cake of the day', detail: 'Try it out' },
		{ id: 2, title: 'Ask other shops' }
	];
	const send = vi.fn();
	let review!: ImpactReview;
	const insights = normalizeMeetingInsights({ proposals, counts: { unreviewed: 9 } }, 5);
	onTestFinished(
		$effect.root(() => void (review = new ImpactReview('5', async () => insights, send)))
	);
	await review.load();
	const shown = () => review.insights.data!.impact_proposals;

	review.edit(shown()[0]!);
	review.wording.form.fields.text = ' ';
	send.mockRejectedValueOnce(new Error('Could not update proposed change (500)'));
	await review.saveWording(shown()[0]!);
	expect(review.wording.form.saving.error).toBe('Could not update proposed change (500)');
	expect(review.wording.isAt(1)).toBe(true);

	// Somebody writes while the other one is accepted
	send.mockResolvedValueOnce({ id: 2 });
	await Promise.all([
		review.decide(shown()[1]!, 'accepted'),
		review.decide(shown()[1]!, 'rejected')
	]);
	expect(review.wording.isAt(1)).toBe(true);
	expect(shown()[1]).toMatchObject({ title: 'Ask other shops', state: 'accepted' });
	expect(review.insights.data!.counts.unreviewed).toBe(1);

	send.mockResolvedValueOnce({});
	await review.saveWording(shown()[0]!);
	expect(send).toHaveBeenCalledTimes(3);
	expect(send).toHaveBeenLastCalledWith('5', 1, {
		state: 'edited',
		editedPatch: { detail: 'Try it out' },
		reviewPath: undefined
	});
	expect(review.wording.isAt(1)).toBe(false);
	expect(review.insights.data!.counts.unreviewed).toBe(0);
});

test('a review whose answer got lost is one all the same', async () => {
	const answer = (state: string) =>
		normalizeMeetingInsights({ proposals: [{ id: 1, title: 'Ask', state }] }, 5);
	const fetch = vi.fn(async () => answer('accepted')).mockResolvedValueOnce(answer('pending'));
	const send = vi.fn(async () => Promise.reject(new ConnectionError()));
	let review!: ImpactReview;
	onTestFinished($effect.root(() => void (review = new ImpactReview('5', fetch, send))));
	await review.load();
	await review.decide(review.insights.data!.impact_proposals[0]!, 'accepted');
	expect(review.error).toBe('');
	expect(review.insights.data!.impact_proposals[0]!.state).toBe('accepted');
});
