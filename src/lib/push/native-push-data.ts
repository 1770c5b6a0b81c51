/** A call's id as pushes and plug-ins tell it, as a number or as text; null when it is none. */
export function toCallId(value: unknown): number | null {
	const id = typeof value === 'string' ? Number(value) : value;
	return Number.isSafeInteger(id) && (id as number) > 0 ? (id as number) : null;
}

type NativePushData = { type?: unknown; call_id?: unknown; url?: unknown; data?: NativePushData };

const callIdIn = (data?: NativePushData | null) =>
	data?.type === 'incoming_call' ? toCallId(data.call_id) : null;

/** The call that a push announces; some phones wrap the data once more. */
export const incomingCallId = (data?: NativePushData | null): number | null =>
	callIdIn(data) ?? callIdIn(data?.data);
