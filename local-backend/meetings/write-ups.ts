import type { ActionPoint } from '../../src/lib/meetings/action-point.ts';
import type { AnalysisCard, AnalysisModel } from '../../src/lib/meetings/analysis-card.ts';
import type { ImpactProposal } from '../../src/lib/meetings/insights.ts';
import type { ArtifactKey } from '../../src/lib/meetings/provenance.ts';
import { Table } from '../store.ts';
import type { Segment } from './findings.ts';
import type { MeetingRow } from './meetings.ts';

type Writer = {
	provider_used: string;
	model_used: string;
	fallback_used: boolean;
	fallback_reason?: string;
	requested_model?: string;
};

type Highlight = { id: number; title: string; topic: string; timestamp_seconds: number | null };
export type ProposalRow = Pick<ImpactProposal, 'title' | 'detail' | 'state' | 'edited_patch'> & {
	id: number;
	timestamp_seconds: number | null;
	/** The task that came of it */
	task_id: number | null;
};

/** Something that somebody promised. Its number is its own within the meeting, and never given again. */
export type PointRow = {
	id: number;
	segment_id: number | null;
	timestamp_s: number | null;
	description: string;
	/** Who should do it */
	role: string | null;
	state: ActionPoint['status'];
	due_date: string | null;
	task_id: number | null;
	/** Written or changed by a person, so that it outlives a new reading */
	is_own: boolean;
};

/** What a meeting came to: its words, and what was made of them. Long texts are markdown. */
export type WriteUp = {
	id: number;
	segments: Segment[];
	/** What somebody named the speakers */
	speakers: Record<string, string>;
	summary: string;
	key_decisions: string;
	meeting_minutes: string;
	points: PointRow[];
	last_point_id: number;
	cards: AnalysisCard[];
	topics: string[];
	highlights: Highlight[];
	proposals: ProposalRow[];
	written_by: Partial<Record<ArtifactKey, Writer>>;
};

const table = new Table<WriteUp>('write_ups');

export const writeUpOf = ({ write_up_id }: MeetingRow) =>
	write_up_id === null ? undefined : table.get(write_up_id);

/** An empty one for a meeting that has none. */
export function writeUpFor(meeting: MeetingRow): WriteUp {
	const known = writeUpOf(meeting);
	if (known) return known;
	const added = table.add({
		segments: [],
		speakers: {},
		summary: '',
		key_decisions: '',
		meeting_minutes: '',
		points: [],
		last_point_id: 0,
		cards: [],
		topics: [],
		highlights: [],
		proposals: [],
		written_by: {}
	});
	meeting.write_up_id = added.id;
	return added;
}

export function dropWriteUp({ write_up_id }: MeetingRow) {
	if (write_up_id !== null) table.remove(write_up_id);
}

/** The label of a voice as people read it. */
export function speakerName(writeUp: WriteUp, speaker: string | null): string | null {
	if (!speaker) return null;
	const number = /^SPEAKER_(\d+)$/.exec(speaker)?.[1];
	return writeUp.speakers[speaker] ?? (number ? `Speaker ${Number(number) + 1}` : speaker);
}

/** Nobody thinks here; each model is as good as any other. */
export const writerNamed = (model?: AnalysisModel | string): Writer => ({
	provider_used: !model || model === 'ollama' ? 'ollama' : 'cloud',
	model_used: !model || model === 'ollama' ? 'plain-rules' : model,
	fallback_used: false
});

export function sign(writeUp: WriteUp, artifact: ArtifactKey, writer = writerNamed()) {
	writeUp.written_by = { ...writeUp.written_by, [artifact]: writer };
}
