type Shell = { isNativePlatform?: () => boolean; getPlatform?: () => string };

// The phone shell puts this object on the page before any script runs
const shell = () => (globalThis as { Capacitor?: Shell }).Capacitor;

/** Whether the app runs inside the phone shell; the answer holds for the life of the page. */
export function isNativeShell(): boolean {
	return shell()?.isNativePlatform?.() === true;
}

export function getShellPlatform(): 'ios' | 'android' | 'web' {
	const name = isNativeShell() ? shell()?.getPlatform?.() : 'web';
	return name === 'ios' || name === 'android' ? name : 'web';
}
