import { self } from '$app/service-worker';
import type { WorkerMessage } from '../lib/worker-messages.ts';

export async function tellControlledWindows(message: WorkerMessage) {
	for (const client of await self.clients.matchAll({ type: 'window' })) client.postMessage(message);
}

/** Every window of the origin, the one used last first. */
export const allWindows = () =>
	self.clients.matchAll({ type: 'window', includeUncontrolled: true });
