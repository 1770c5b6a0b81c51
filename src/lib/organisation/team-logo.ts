/** Logos of up to this size are taken. */
const MAX_BYTES = 5 * 1024 * 1024;

/** Why a chosen file can't be a team's logo, if it can't. */
export function logoFault({ type, size }: File): 'no image' | 'too large' | undefined {
	if (!type.startsWith('image/')) return 'no image';
	if (size > MAX_BYTES) return 'too large';
}
