import { firstPresent, toRecord, type LooseRecord } from './loose-record.ts';

export type MeetingHighlight = {
	id: number | string;
	title: string;
	detail?: string;
	topic?: string;
	outcome?: string;
	/** When it was said */
	timestamp_seconds?: number;
};

/** A change of a project or task that a meeting suggests. */
export type ImpactProposal = {
	id: number | string;
	title: string;
	detail?: string;
	target_type?: string;
	target_name?: string;
	state: 'pending' | 'accepted' | 'rejected' | 'edited' | (string & {});
	timestamp_seconds?: number;
	edited_patch: unknown;
	/** Where a review goes, when that isn't the usual address */
	review_path?: string;
};

export type MeetingInsights = {
	meeting_id: number | string;
	enrichment_status: string;
	topics: string[];
	highlights: MeetingHighlight[];
	impact_proposals: ImpactProposal[];
	counts: { topics: number; insights: number; impact_proposals: number; unreviewed: number };
};

/** What a meeting means for one project. */
export type MeetingImpactSignal = {
	id: number | string;
	meeting_id?: number | string;
	meeting_name: string;
	title: string;
	detail?: string;
	kind?: string;
	state?: string;
	occurred_at?: string;
	timestamp_seconds?: number;
};

export const isUnreviewed = ({ state }: Pick<ImpactProposal, 'state'>) =>
	['pending', 'proposed', 'unreviewed'].includes(state.toLowerCase());

/** The first that is there counts, even when it turns out to be blank. */
const text = (...values: unknown[]): string | undefined => {
	const value = firstPresent(...values);
	return (typeof value === 'string' && value.trim()) || undefined;
};
const id = (...values: unknown[]) => firstPresent(...values) as number | string | undefined;
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

function toNumber(...values: unknown[]): number | undefined {
	const numeric = values.find(
		(value) =>
			(typeof value === 'number' || (typeof value === 'string' && value.trim())) &&
			Number.isFinite(Number(value))
	);
	return numeric === undefined ? undefined : Number(numeric);
}

const momentOf = (raw: LooseRecord) =>
	toNumber(raw.timestamp_seconds, raw.timestamp_s, raw.start_time, raw.start_time_seconds);

function highlightOf(item: unknown, position: number): MeetingHighlight {
	const raw = toRecord(item);
	const content = toRecord(raw.content);
	return {
		id: id(raw.id, raw.insight_id) ?? `highlight-${position}`,
		title:
			text(
				raw.title,
				raw.label,
				raw.topic,
				raw.summary,
				content.title,
				content.label,
				raw.insight_type
			) ?? 'Meeting highlight',
		detail: text(
			raw.detail,
			raw.description,
			raw.text,
			raw.summary,
			typeof raw.content === 'string' ? raw.content : null,
			content.text,
			content.content
		),
		topic: text(raw.topic, raw.category, raw.insight_type, content.topic),
		outcome: text(raw.outcome, raw.outcome_label, raw.decision),
		timestamp_seconds: momentOf(raw)
	};
}

/** Only what an answer carries: the reviewed proposal keeps the rest. */
export function proposalFields(item: unknown): Partial<ImpactProposal> {
	const raw = toRecord(item);
	const state = text(raw.state, raw.review_state, raw.status);
	const fields: Partial<ImpactProposal> = {
		id: id(raw.id, raw.proposal_id),
		title: text(raw.title, raw.name, raw.summary),
		detail: text(raw.detail, raw.description, raw.reason, raw.summary),
		target_type: text(raw.target_type, raw.entity_type, raw.kind),
		target_name: text(raw.target_name, raw.project_name, raw.task_name),
		state: state?.toLowerCase() === 'dismissed' ? 'rejected' : state,
		timestamp_seconds: momentOf(raw),
		edited_patch: firstPresent(raw.edited_patch, raw.patch),
		review_path: text(
			raw.review_path,
			raw.review_endpoint,
			raw.review_url,
			raw.compatibility_path,
			raw.path
		)
	};
	return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined));
}

const proposalOf = (item: unknown, position: number): ImpactProposal => ({
	id: `proposal-${position}`,
	title: 'Suggested change',
	state: 'pending',
	edited_patch: null,
	...proposalFields(item)
});

export function normalizeMeetingInsights(
	answer: unknown,
	meetingId: number | string
): MeetingInsights {
	const raw = toRecord(answer);
	const counts = toRecord(raw.counts);
	const insights = list(firstPresent(raw.insights, raw.highlights, raw.chapters));
	const own = list(firstPresent(raw.impact_proposals, raw.proposals));
	const nested = insights.flatMap((item) => {
		const { impact_proposals, content } = toRecord(item);
		return list(firstPresent(impact_proposals, toRecord(content).impact_proposals));
	});
	const topics = list(raw.topics).flatMap((item) => {
		const { name, title, label, topic } = toRecord(item);
		return text(typeof item === 'string' ? item : firstPresent(name, title, label, topic)) ?? [];
	});
	const highlights = insights.map(highlightOf);
	const proposals = (own.length ? own : nested).map(proposalOf);
	return {
		meeting_id: id(raw.meeting_id) ?? meetingId,
		enrichment_status: text(raw.enrichment_status, raw.status) ?? 'unavailable',
		topics,
		highlights,
		impact_proposals: proposals,
		counts: {
			topics: toNumber(counts.topics, raw.topic_count) ?? topics.length,
			insights: toNumber(counts.insights, raw.insight_count) ?? highlights.length,
			impact_proposals:
				toNumber(counts.impact_proposals, raw.impact_proposal_count) ?? proposals.length,
			unreviewed:
				toNumber(counts.unreviewed, raw.unreviewed_count) ?? proposals.filter(isUnreviewed).length
		}
	};
}

export function impactSignals(answer: unknown): MeetingImpactSignal[] {
	const { items, impacts, meeting_impacts } = toRecord(answer);
	return list(firstPresent(items, impacts, meeting_impacts, answer)).map((item, position) => {
		const raw = toRecord(item);
		return {
			id: id(raw.id, raw.impact_id) ?? `impact-${position}`,
			meeting_id: id(raw.meeting_id, raw.source_meeting_id),
			meeting_name: text(raw.meeting_name, raw.source_meeting_name, raw.meeting_title) ?? 'Meeting',
			title: text(raw.title, raw.summary, raw.name) ?? 'Meeting signal',
			detail: text(raw.detail, raw.description, raw.reason),
			kind: text(raw.kind, raw.type, raw.target_type),
			state: text(raw.state, raw.review_state, raw.status),
			occurred_at: text(raw.occurred_at, raw.created_at, raw.meeting_date),
			timestamp_seconds: momentOf(raw)
		};
	});
}
