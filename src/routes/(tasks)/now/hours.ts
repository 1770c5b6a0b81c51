/** The hours somebody typed: none when left blank, `NaN` when that is no number of hours in a day. */
export function readHours(typed: string): number | undefined {
	const text = typed.trim().replace(',', '.');
	if (!text) return;
	const hours = /^[\d.]+$/.test(text) ? Number(text) : NaN;
	return hours <= 24 ? hours : NaN;
}
