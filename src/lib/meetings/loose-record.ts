/** The backend names what its AI wrote in many ways; these read any of them without ever failing. */

export type LooseRecord = Record<string, unknown>;

export const toRecord = (value: unknown): LooseRecord =>
	value && typeof value === 'object' && !Array.isArray(value) ? (value as LooseRecord) : {};

export const firstPresent = (...values: unknown[]): unknown =>
	values.find((value) => value !== undefined && value !== null);

const textOf = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/** Unlike `firstPresent`, passes over blank texts. */
export const firstText = (...values: unknown[]): string | null =>
	textOf(values.find((value) => textOf(value)));
