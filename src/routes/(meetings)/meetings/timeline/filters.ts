/**
 * Turns the query of an address into filters and back, and the filters into what the backend is
 * asked. Reading forgives: what it can't use falls back to no filter. A period stays a name in
 * filters and address and becomes dates only when a question is made, so "Last 7 days" moves along
 * with the given `now`. Tags share the query with the fixed filters, which is why the names of
 * those are reserved.
 */
export const periods = {
	any: 'Any time',
	'7d': 'Last 7 days',
	'30d': 'Last 30 days',
	'90d': 'Last 3 months',
	year: 'This year',
	custom: 'Custom range'
};

export type Period = keyof typeof periods;

/** Days as the person's own calendar has them, "2026-03-05"; an empty one sets no limit. */
type Days = { from: string; to: string };

export type TimelineFilters = Days & {
	search: string;
	unreadOnly: boolean;
	teamId: string | null;
	period: Period;
	/** Values by type, in the order they were added */
	tags: ReadonlyMap<string, string[]>;
};

export const noFilters: TimelineFilters = {
	search: '',
	unreadOnly: false,
	teamId: null,
	period: 'any',
	from: '',
	to: '',
	tags: new Map()
};

/**
 * Any other key in the query is a type of tag. A new fixed filter needs its key here, or it would
 * be read as a tag as well.
 */
const ownKeys = new Set(['team', 'tags', 'search', 'unread', 'range', 'from', 'to']);

/**
 * Gives back the same map when the value is already there, so a caller can compare the two to see
 * that nothing changed. Otherwise it copies: the map passed in may be the one in `noFilters`,
 * which must stay empty.
 */
export function withTag(tags: TimelineFilters['tags'], type: string, value: string) {
	const values = tags.get(type) ?? [];
	return values.includes(value) ? tags : new Map(tags).set(type, [...values, value]);
}

export function withoutTag(tags: TimelineFilters['tags'], type: string, value: string) {
	const rest = new Map(tags);
	const values = tags.get(type)?.filter((other) => other !== value) ?? [];
	// A type without values has to go, because the size of the map decides whether there is a tag
	// filter at all.
	if (values.length) rest.set(type, values);
	else rest.delete(type);
	return rest;
}

/**
 * A `tags` parameter in JSON wins over plain keys, even when it can't be used. Plain keys may
 * repeat and hold lists: "a=x,,%20x,&a=y" gives x, "", x, "" and y, of which the reader keeps x
 * and y.
 */
function tagPairs(params: URLSearchParams): [string, string][] {
	if (!params.has('tags'))
		return [...params]
			.filter(([key]) => !ownKeys.has(key))
			.flatMap(([type, values]) =>
				values.split(',').map((value): [string, string] => [type, value.trim()])
			);
	try {
		const tags: unknown = JSON.parse(params.get('tags')!);
		if (!tags || typeof tags !== 'object' || Array.isArray(tags)) return [];
		const lists = Object.entries(tags);
		const isText = (value: unknown) => typeof value === 'string';
		// One list of the wrong form discards them all, so {"client":"acme"} yields no tags.
		if (!lists.every(([, values]) => Array.isArray(values) && values.every(isText))) return [];
		return lists.flatMap(([type, values]) => values.map((value: string) => [type, value]));
	} catch {
		return [];
	}
}

/** Reads the query of the page's address. */
export function readTimelineFilters(address: string): TimelineFilters {
	const params = new URLSearchParams(address);
	const day = (key: string) => /^\d{4}-\d\d-\d\d$/.exec(params.get(key) ?? '')?.[0] ?? '';
	const [from, to] = [day('from'), day('to')];
	const range = params.get('range') ?? '';
	// A day outranks the named range: "?from=2026-01-02&range=7d" reads as custom. Only own keys
	// of `periods` count, so that "toString" is no period.
	return {
		search: params.get('search') ?? '',
		unreadOnly: params.get('unread') === 'true',
		teamId: params.get('team') || null,
		period: from || to ? 'custom' : Object.hasOwn(periods, range) ? (range as Period) : 'any',
		from,
		to,
		tags: tagPairs(params)
			.filter(([, value]) => value)
			.reduce((tags, [type, value]) => withTag(tags, type, value), noFilters.tags)
	};
}

/** The query that leads back to these filters, with its "?", or nothing. */
export function timelineAddress(filters: TimelineFilters): string {
	const { search, unreadOnly, teamId, period, from, to, tags } = filters;
	const params = new URLSearchParams();
	if (teamId) params.set('team', teamId);
	for (const [type, values] of tags)
		// A type that is called like another filter would come back as that one
		if (!ownKeys.has(type)) params.set(type, values.join(','));
	if (search) params.set('search', search);
	if (unreadOnly) params.set('unread', 'true');
	if (period !== 'any') params.set('range', period);
	// Custom is written even without days, so that the choice itself survives in the address.
	if (period === 'custom') {
		if (from) params.set('from', from);
		if (to) params.set('to', to);
	}
	return params.size ? `?${params}` : '';
}

/**
 * Built from local parts, as toISOString would give the day in UTC.
 */
function isoDay(date: Date): string {
	const two = (n: number) => String(n).padStart(2, '0');
	return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

const lastDays: Partial<Record<Period, number>> = { '7d': 7, '30d': 30, '90d': 90 };

export function periodRange(period: Period, { from, to }: Days, now: Date): Days {
	const days = lastDays[period];
	if (days) {
		// Date carries a day below 1 into the month before: 5 March less 7 is day -2, which is 26
		// February in 2026.
		const start = new Date(now.getFullYear(), now.getMonth(), now.getDate() - days);
		return { from: isoDay(start), to: '' };
	}
	if (period === 'year') return { from: `${now.getFullYear()}-01-01`, to: '' };
	return period === 'custom' ? { from, to } : { from: '', to: '' };
}

/** What the backend is asked for, besides the place in the list. */
export function timelineQuestion(filters: TimelineFilters, now: Date) {
	const { search, unreadOnly, teamId, period, tags } = filters;
	const { from, to } = periodRange(period, filters, now);
	// Empty values become undefined, which JSON.stringify leaves out; TimelineList compares two
	// questions by that text.
	return {
		tags: tags.size ? JSON.stringify(Object.fromEntries(tags)) : undefined,
		search: search || undefined,
		unread_only: unreadOnly || undefined,
		team_id: teamId ?? undefined,
		date_from: from || undefined,
		date_to: to || undefined
	};
}

export type TimelineQuestion = ReturnType<typeof timelineQuestion>;

/** The period in a few words, or nothing when it sets no limit. */
export function periodText({ period, from, to }: TimelineFilters): string {
	if (period === 'any') return '';
	if (period !== 'custom') return periods[period];
	if (from && to) return `${from} to ${to}`;
	if (from) return `From ${from}`;
	// Custom without any day gives the empty text of `to`, and so counts as unfiltered below.
	return to && `Until ${to}`;
}

export const isFiltered = (filters: TimelineFilters): boolean =>
	!!(filters.search || filters.unreadOnly || filters.teamId || filters.tags.size) ||
	!!periodText(filters);
