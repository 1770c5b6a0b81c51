/** What `data` holds for each type of event; all of it may be absent. */
type EventData = {
	created: { atom_type: string; raw_capture: string };
	guide_message: { role: string; content: string };
	signal: {
		action: string;
		label: string;
		proposal_summary: string;
		domain: string;
		directions: { type: string; label: string; branched?: boolean }[];
		directions_count: number;
	};
	task_created: { title: string; task_id: number | string; status: string };
	document_created: { title: string; document_id: number | string };
	branch_created: { direction_label: string };
	branch_completed: {
		direction_label: string;
		summary: string;
		tasks_created: unknown[];
		documents_created: unknown[];
	};
	artifact_created: { artifact_type: string; title: string; summary: string };
};

type EventType = keyof EventData;

/** Something that happened to an atom. Types may come that nobody here knows. */
export type AtomTimelineEvent = {
	[Type in EventType]: { type: Type; timestamp: string; data: Partial<EventData[Type]> };
}[EventType];

export type AtomTimeline = { events?: AtomTimelineEvent[] };
