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

/** The tags of a new meeting, and the one that is being typed. */
export class MeetingTags {
	/** A key is there only while it has values, each of them once */
	values = $state.raw<Record<string, string[]>>({});
	newKey = $state('');
	newValue = $state('');
	isAdding = $state(false);

	readonly canAdd = $derived(!!this.newKey && !!this.newValue.trim());

	/** The first value of each suggested key that the meeting doesn't have yet. */
	readonly popular = $derived(
		Object.entries(TAG_SUGGESTIONS).flatMap(([key, suggested]) => {
			const value = suggested.find((one) => !this.values[key]?.includes(one));
			return value ? [{ key, value }] : [];
		})
	);

	add(key = this.newKey, value = this.newValue.trim()) {
		if (!key || !value) return;
		this.values = { ...this.values, [key]: [...new Set([...(this.values[key] ?? []), value])] };
		this.close();
	}

	remove(key: string, value: string) {
		const { [key]: before = [], ...others } = this.values;
		const left = before.filter((one) => one !== value);
		this.values = left.length ? { ...this.values, [key]: left } : others;
	}

	close() {
		this.newKey = '';
		this.newValue = '';
		this.isAdding = false;
	}
}
