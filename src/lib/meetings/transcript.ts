/** One stretch of speech. */
export type TranscriptSegment = {
	/** Without one it can be played, but neither edited nor turned into an action point */
	segment_id?: number | string | null;
	/** The start as a clock shows it, "00:01:05" */
	time?: string;
	/** In seconds, as the end */
	start_time?: number;
	end_time?: number | null;
	/** As the transcription called the speaker; a rename addresses it */
	speaker?: string | null;
	/** What somebody named the speaker */
	display_speaker?: string | null;
	person?: string | null;
	text: string;
};

/** The seconds of "01:05" or "00:01:05"; any other text is the start. */
export function parseClockTime(time: string | null | undefined): number {
	const parts = (time ?? '').split(':').map((part) => parseInt(part, 10));
	if (parts.length < 2 || parts.length > 3 || parts.some(Number.isNaN)) return 0;
	return parts.reduce((seconds, part) => seconds * 60 + part, 0);
}
