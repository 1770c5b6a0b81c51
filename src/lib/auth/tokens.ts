/** The device's time zone, or null where the runtime doesn't know it. */
export function getTimeZone(): string | null {
	try {
		return Intl.DateTimeFormat().resolvedOptions().timeZone || null;
	} catch {
		return null;
	}
}

/** The sign-in as it was last written to the device: this tab or another may have renewed it. */
export function readStoredAuth(): { token?: unknown; refreshToken?: unknown; user?: unknown } {
	const stored: unknown = JSON.parse(localStorage.getItem('auth') ?? 'null');
	return stored && typeof stored === 'object' ? stored : {};
}

/** Only the phone shell keeps a refresh token; a browser has the backend's cookie. */
export function getStoredRefreshToken(): string | null {
	try {
		const { refreshToken } = readStoredAuth();
		return typeof refreshToken === 'string' && refreshToken ? refreshToken : null;
	} catch {
		return null;
	}
}

export function decodeJwtPayload(token: string): Record<string, unknown> | null {
	try {
		const parts = token.split('.');
		if (parts.length !== 3) throw new Error('Invalid JWT format');
		const bytes = atob(parts[1]!.replaceAll('-', '+').replaceAll('_', '/'));
		return JSON.parse(
			new TextDecoder().decode(Uint8Array.from(bytes, (char) => char.charCodeAt(0)))
		);
	} catch (error) {
		console.error('[TokenUtils] Failed to decode JWT:', error);
		return null;
	}
}

/** Whether the token can't be trusted to live that much longer; an unreadable one never can. */
export function isTokenExpiringWithin(token: string, seconds: number): boolean {
	const exp = Number(decodeJwtPayload(token)?.exp);
	return !exp || exp * 1000 - Date.now() < seconds * 1000;
}
