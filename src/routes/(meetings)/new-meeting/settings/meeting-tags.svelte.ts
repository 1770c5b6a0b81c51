/** Keys of tags with values that many meetings share */
export const TAG_SUGGESTIONS: Record<string, string[]> = {
	client: ['acme', 'google', 'microsoft'],
	project: ['website', 'mobile-app', 'redesign'],
	type: ['meeting', 'standup', 'review'],
	priority: ['high', 'medium', 'low'],
	status: ['active', 'completed', 'in-progress'],
	topic: ['health', 'business', 'product'],
	department: ['marketing', 'engineering', 'sales'],
	quarter: ['Q1', 'Q2', 'Q3'],
	location: ['remote', 'office', 'hybrid'],
	confidentiality: ['public', 'internal', 'confidential']
};

/** A key is there only while it has values, each of them once. */
type Tags = Record<string, string[]>;

/** The tags of a new meeting. */
export class MeetingTags {
	/** Where they are kept over a reload */
	#kept: { fields: { tags: Tags } };

	constructor(kept: { fields: { tags: Tags } }) {
		this.#kept = kept;
	}

	get values() {
		return this.#kept.fields.tags;
	}

	/** The first value of each suggested key that the meeting doesn't have yet. */
	get popular() {
		return Object.entries(TAG_SUGGESTIONS).flatMap(([key, suggested]) => {
			const value = suggested.find((one) => !this.values[key]?.includes(one));
			return value ? [{ key, value }] : [];
		});
	}

	add(key: string, value: string) {
		this.#kept.fields.tags = {
			...this.values,
			[key]: [...new Set([...(this.values[key] ?? []), value])]
		};
	}

	remove(key: string, value: string) {
		const { [key]: before = [], ...others } = this.values;
		const left = before.filter((one) => one !== value);
		this.#kept.fields.tags = left.length ? { ...this.values, [key]: left } : others;
	}
}
