import { pendingUploadStore } from './pending-uploads.svelte.ts';

const AFTER_START_MS = 3000;
const AFTER_RECONNECT_MS = 2000;

/** Sends the meetings that this phone recorded and still holds. */
export async function sendSavedRecordings(): Promise<void> {
	await pendingUploadStore.scanForOrphans();
	await pendingUploadStore.processQueue();
}

/** Does so soon after the start, and whenever the network is back. */
export function watchSavedRecordings() {
	setTimeout(async () => {
		await sendSavedRecordings().catch((error) =>
			console.error('[LAYOUT] Pending upload processing failed:', error)
		);
	}, AFTER_START_MS);
	window.addEventListener('online', () =>
		setTimeout(async () => {
			await pendingUploadStore
				.processQueue()
				.catch((error) => console.error('[LAYOUT] Pending upload on reconnect failed:', error));
		}, AFTER_RECONNECT_MS)
	);
}
