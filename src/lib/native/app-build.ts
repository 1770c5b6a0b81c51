import { App } from '@capacitor/app';

/** Build number of the installed app, or null when the phone doesn't tell a usable one. */
export async function readAppBuild(): Promise<number | null> {
	let build: unknown;
	try {
		({ build } = await App.getInfo());
	} catch (error) {
		console.warn('[NativePush] Could not read the app build:', error);
		return null;
	}
	const number = typeof build === 'string' && /^\s*\d+\s*$/.test(build) ? Number(build) : build;
	if (Number.isSafeInteger(number) && (number as number) > 0) return number as number;
	console.warn('[NativePush] Could not read a usable app build:', build);
	return null;
}
