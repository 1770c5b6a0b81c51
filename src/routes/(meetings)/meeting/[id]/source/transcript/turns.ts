import type { TranscriptSegment } from '#lib/meetings/transcript.ts';

/** What one person says without a long pause. */
export type Turn = {
	key: string;
	/** As it is shown */
	speaker: string;
	/** As the transcription has it; a rename needs it */
	rawSpeaker: string;
	segments: TranscriptSegment[];
};

export const UNKNOWN_SPEAKER = 'Unknown speaker';
const LONGEST_PAUSE = 8;

export function speakerOf({ display_speaker, speaker, person }: TranscriptSegment): string {
	const name = (display_speaker || speaker || person || '').trim();
	if (/^(speaker|unknown|unknown speaker)?$/i.test(name)) return UNKNOWN_SPEAKER;
	const numbered = /^speaker[_-]0*(\d+)$/i.exec(name);
	if (numbered) return `Speaker ${Number(numbered[1]) + 1}`;
	return /^speaker\s+0$/i.test(name) ? 'Speaker 1' : name;
}

export function turnsIn(segments: TranscriptSegment[]): Turn[] {
	const turns: Turn[] = [];
	for (const segment of segments) {
		const speaker = speakerOf(segment);
		const turn = turns.at(-1);
		const end = turn?.segments.at(-1)!.end_time;
		const pause = end == null || segment.start_time == null ? 0 : segment.start_time - end;
		if (turn?.speaker === speaker && pause <= LONGEST_PAUSE) turn.segments.push(segment);
		else
			turns.push({
				key: `${segment.segment_id ?? turns.length}-${segment.start_time ?? segment.time}`,
				speaker,
				rawSpeaker: segment.speaker?.trim() ?? '',
				segments: [segment]
			});
	}
	return turns;
}

export const namedSpeakers = (turns: Turn[]) =>
	new Set(turns.map(({ speaker }) => speaker).filter((name) => name !== UNKNOWN_SPEAKER));

/** Whole turns of a speaker whose name matches, and what else matches of the others. */
export function searchTurns(turns: Turn[], query: string): Turn[] {
	const wanted = query.trim().toLowerCase();
	if (!wanted) return turns;
	return turns.flatMap((turn) => {
		if (turn.speaker.toLowerCase().includes(wanted)) return turn;
		const segments = turn.segments.filter(({ text }) => text?.toLowerCase().includes(wanted));
		return segments.length ? { ...turn, segments } : [];
	});
}

/** The transcript as text, each turn led by who speaks and when. */
export function plainText(turns: Turn[], withTimes: boolean): string {
	const withNames = namedSpeakers(turns).size > 0;
	const paragraphs = turns.map(({ speaker, segments }) => {
		const { time } = segments[0]!;
		const heading = [withNames && speaker, withTimes && time && `[${time}]`];
		const texts = segments.map(({ text }) => text?.trim());
		return [heading.filter(Boolean).join(' '), texts.filter(Boolean).join(' ')]
			.filter(Boolean)
			.join('\n');
	});
	return paragraphs.join('\n\n').trim();
}

/** What is said at a position; in a pause the last that was said. At 0 and after the end nothing. */
export function segmentAt(
	segments: TranscriptSegment[],
	position: number
): TranscriptSegment | undefined {
	if (!(position > 0)) return;
	let current: TranscriptSegment | undefined;
	let last: TranscriptSegment | undefined;
	let isOver = true;
	const startOf = (segment?: TranscriptSegment) => segment?.start_time ?? -Infinity;
	const endOf = (segment?: TranscriptSegment) => segment?.end_time ?? -Infinity;
	for (const segment of segments) {
		const start = segment.start_time;
		if (!Number.isFinite(start)) continue;
		if (start! > position) isOver = false;
		else if ((segment.end_time ?? Infinity) > position) {
			if (start! >= startOf(current)) current = segment;
		} else if (
			endOf(segment) > endOf(last) ||
			(endOf(segment) === endOf(last) && start! >= startOf(last))
		)
			last = segment;
	}
	return current ?? (isOver ? undefined : last);
}
