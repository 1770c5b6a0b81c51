import { goto } from '$app/navigation';

/** Opens an address that came from outside the app; one that is no page of ours opens nothing. */
export async function openPage(address: string): Promise<void> {
	try {
		await goto(address);
	} catch (error) {
		console.warn('[LAYOUT] Could not open', address, error);
	}
}
