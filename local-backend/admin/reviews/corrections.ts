import * as v from 'valibot';
import type { QualityReviewSegment } from '../../../src/lib/admin/quality-review.ts';
import { filled, refuse } from '../../request.ts';
import type { Draft } from './reviews.ts';

const row = v.union([v.string(), v.number()]);
const text = filled('Enter what was said');
const seconds = v.pipe(v.number(), v.minValue(0, 'A segment can’t begin before the recording'));
const times = { start_time: seconds, end_time: seconds };
const speaker = v.pipe(v.string(), v.trim());
const kind = <Name extends string>(name: Name) => ({ operation: v.literal(name) });

export const correction = v.intersect([
	v.object({ revision: v.number() }),
	v.variant('operation', [
		v.object({ ...kind('update'), row_id: row, text }),
		v.object({ ...kind('speaker'), row_id: row, speaker }),
		v.object({ ...kind('timing'), row_id: row, ...times }),
		v.object({ ...kind('insert'), after_row_id: row, text, speaker, ...times }),
		v.object({ ...kind('delete'), row_id: row })
	])
]);

type Correction = v.InferOutput<typeof correction>;

/** What the transcription had heard stays as a segment without text, so that the removal shows. */
const withoutText = (segment: QualityReviewSegment) =>
	segment.original_text ? [{ ...segment, text: '' }] : [];

export function corrected(draft: Draft, sent: Correction): Draft {
	const { segments } = draft;
	if ('start_time' in sent && sent.end_time < sent.start_time)
		refuse(422, 'A segment can’t end before it starts');
	const id = String(sent.operation === 'insert' ? sent.after_row_id : sent.row_id);
	const at = segments.findIndex(({ row_id }) => row_id === id);
	const segment = segments[at] ?? refuse(404, 'This segment is no longer in the transcript');
	const put = (...rows: QualityReviewSegment[]) => segments.toSpliced(at, 1, ...rows);

	switch (sent.operation) {
		case 'update':
			return { ...draft, segments: put({ ...segment, text: sent.text }) };
		case 'speaker':
			return { ...draft, segments: put({ ...segment, speaker: sent.speaker }) };
		case 'timing': {
			const { start_time, end_time } = sent;
			return { ...draft, segments: put({ ...segment, start_time, end_time }) };
		}
		case 'delete':
			return { ...draft, segments: put(...withoutText(segment)) };
		case 'insert': {
			const { text, speaker, start_time, end_time } = sent;
			const last_row = draft.last_row + 1;
			const row_id = String(last_row);
			const added = { row_id, text, original_text: '', speaker, start_time, end_time };
			return { ...draft, last_row, segments: put(segment, added) };
		}
	}
}
