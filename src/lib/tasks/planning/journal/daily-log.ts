/** Something that was done on a day. */
export type LogEntry = {
	/** "commit" for a change in a repository */
	kind: string;
	title: string;
	at?: string | null;
	source?: string | null;
	url?: string | null;
};

export type LoggedDay = {
	date: string;
	tasks: LogEntry[];
	commits: LogEntry[];
	summary: string;
	includes_commits: boolean;
};

/** One day as the backend has put it together. */
export type DailyLog = LoggedDay & {
	hours: number | null;
	/** "declared" when the user ended the day, "inferred" when the backend closed it */
	hours_source?: string | null;
	first_activity?: string | null;
	last_activity?: string | null;
	/** Null while the day is open */
	closed_at: string | null;
};

export type DailyLogRange = {
	start: string;
	end: string;
	/** Null for everything that the user did */
	project_id: number | null;
	days: (LoggedDay & { is_empty: boolean })[];
};
