/** Key-value storage that never throws: without it the app works for the visit. */
function quiet(area: () => Storage) {
	return {
		get(key: string): string | null {
			try {
				return area().getItem(key);
			} catch {
				return null;
			}
		},
		set(key: string, value: string): void {
			try {
				area().setItem(key, value);
			} catch {
				// full or forbidden
			}
		},
		remove(key: string): void {
			try {
				area().removeItem(key);
			} catch {
				// forbidden
			}
		},
		/** The value parsed, or null when it is absent or damaged. */
		getJson(key: string): unknown {
			try {
				return JSON.parse(area().getItem(key) ?? 'null');
			} catch {
				return null;
			}
		}
	};
}

export const local = quiet(() => localStorage);
export const session = quiet(() => sessionStorage);
