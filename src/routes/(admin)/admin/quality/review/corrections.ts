import type {
	QualityDraftOperation,
	QualityReview,
	QualityReviewSegment
} from '#lib/admin/quality-review.ts';

export type RowId = QualityReviewSegment['row_id'];

/** What can be corrected about a segment, as it stands in its fields; an emptied time is null. */
export type Words = {
	text: string;
	speaker: string;
	start_time: number | null;
	end_time: number | null;
};

type Insertion = Extract<QualityDraftOperation, { operation: 'insert' }>;

export type Correction = {
	/**
	 * As the fields stood when they were opened. A part is missing while nobody knows whether it arrived:
	 * only the draft tells then whether it has to be sent.
	 */
	before: Partial<Words>;
	words: Words;
	/** Added speech as it was last sent: it may have arrived without an answer */
	sent?: Insertion;
};

export const wordsOf = (segment: QualityReviewSegment): Words => ({
	text: segment.text ?? '',
	speaker: segment.speaker ?? '',
	start_time: segment.start_time,
	end_time: segment.end_time
});

export const isTyped = ({ before, words }: Correction) =>
	JSON.stringify(words) !== JSON.stringify(before);

/** A transcription's words that were removed; they stay with the review, to be compared. */
export const isRemoved = ({ text, original_text }: QualityReviewSegment) =>
	!text && !!original_text;

const segmentIn = ({ segments }: QualityReview, id: RowId) =>
	segments.find(({ row_id }) => row_id === id);

/** What of a correction a review still lacks; asked again whenever the review was read again. */
export type Lacking<Operation = QualityDraftOperation> = (
	review: QualityReview
) => Operation | undefined;

type Edit = {
	parts: (keyof Words)[];
	edit: (
		segment: QualityReviewSegment,
		correction: Correction
	) => QualityDraftOperation | undefined;
};

/** Only what the reviewer has changed is sent: the rest may be somebody else's by now. */
const edits: Edit[] = [
	{
		parts: ['text'],
		edit({ row_id, text: current }, { before, words }) {
			const text = words.text.trim();
			if (text === before.text?.trim() || text === current) return;
			return { operation: 'update', row_id, text };
		}
	},
	{
		parts: ['speaker'],
		edit({ row_id, speaker: current }, { before, words: { speaker } }) {
			if (speaker === before.speaker || speaker === (current ?? '')) return;
			return { operation: 'speaker', row_id, speaker };
		}
	},
	{
		parts: ['start_time', 'end_time'],
		edit(segment, { before, words }) {
			const wanted = (time: 'start_time' | 'end_time') =>
				words[time] === before[time] ? segment[time] : (words[time] ?? segment[time]);
			const [start_time, end_time] = [wanted('start_time'), wanted('end_time')];
			if (start_time === segment.start_time && end_time === segment.end_time) return;
			return { operation: 'timing', row_id: segment.row_id, start_time, end_time };
		}
	}
];

/** In the order in which they go out */
export const editsOf = (id: RowId, correction: Correction) =>
	edits.map(({ parts, edit }) => {
		const lacking: Lacking = (review) => {
			const segment = segmentIn(review, id);
			return segment && edit(segment, correction);
		};
		return { parts, lacking };
	});

export const removalOf =
	(row_id: RowId): Lacking =>
	(review) => {
		const segment = segmentIn(review, row_id);
		return segment && !isRemoved(segment) ? { operation: 'delete', row_id } : undefined;
	};

/** Speech that the transcription missed, as it is proposed after a segment */
export function omittedAfter({ segments, meeting }: QualityReview, id: RowId): Words {
	const at = segments.findIndex(({ row_id }) => row_id === id);
	const { speaker, end_time: start_time } = segments[at]!;
	const next = segments[at + 1]?.start_time;
	const end_time = next ?? Math.min(start_time + 5, meeting.duration_seconds);
	// Speakers may overlap, and a length may be unknown
	return {
		text: '',
		speaker: speaker ?? '',
		start_time,
		end_time: Math.max(start_time, end_time)
	};
}

/** The segment that came of added speech; a backend may round its times. */
export const addedSegment = ({ segments }: QualityReview, sent: Insertion | undefined) =>
	sent &&
	segments.find(
		({ text, speaker, start_time }) =>
			text === sent.text &&
			(speaker ?? '') === sent.speaker &&
			Math.abs(start_time - sent.start_time) < 0.1
	);

/** Said twice it may well be, but not while nobody knows whether the first one arrived. */
export const insertionOf =
	(after_row_id: RowId, correction: Correction): Lacking<Insertion> =>
	(review) => {
		const { before, words, sent } = correction;
		const text = words.text.trim();
		if (!text || addedSegment(review, sent)) return;
		return {
			operation: 'insert',
			after_row_id,
			text,
			speaker: words.speaker,
			start_time: words.start_time ?? before.start_time!,
			end_time: words.end_time ?? before.end_time!
		};
	};
