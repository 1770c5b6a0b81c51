import { fetchFromBackend, postToBackend } from '../api/named.ts';
import type { WebPushSubscription } from './subscription.ts';

/** The key with which the backend signs its pushes. */
export async function fetchVapidPublicKey(): Promise<Uint8Array<ArrayBuffer>> {
	try {
		const answer = await fetchFromBackend<{ public_key?: unknown }>('api/v1/push/vapid-public-key');
		const key = 'public_key' in answer ? answer.public_key : undefined;
		if (typeof key !== 'string' || !key) throw new Error('The answer holds no public key');
		const bytes = atob(key.replaceAll('-', '+').replaceAll('_', '/'));
		return Uint8Array.from(bytes, (char) => char.charCodeAt(0));
	} catch (error) {
		console.error('Failed to get VAPID public key:', error);
		throw new Error('Failed to get server public key', { cause: error });
	}
}

export const sendSubscription = (subscription: WebPushSubscription) =>
	postToBackend('push/subscribe', subscription);
