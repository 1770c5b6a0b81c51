/** A call's number as the phone's plug-ins send it, which may be text; null for anything else. */
export function callIdOf(value: unknown): number | null {
	if (typeof value !== 'number' && typeof value !== 'string') return null;
	const id = Number(value);
	return Number.isInteger(id) && id > 0 ? id : null;
}
