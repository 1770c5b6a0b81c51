import { createECDH } from 'node:crypto';
import { Hono } from 'hono';
import type {
	NativePushRegistration,
	WebPushSubscription
} from '../../src/lib/push/subscription.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';

const vapidKeys = createECDH('prime256v1');
vapidKeys.generateKeys();

/** Checks what devices register; nothing on this machine sends pushes, so nothing is kept. */
export const push = new Hono<Signed>();

push.get('/api/v1/push/vapid-public-key', (c) =>
	c.json({ public_key: vapidKeys.getPublicKey('base64url') })
);

push.post('/api/v1/push/subscribe', signedIn, async (c) => {
	const subscription: WebPushSubscription = await c.req.json();
	if (!URL.canParse(subscription.endpoint) || !subscription.keys?.p256dh || !subscription.keys.auth)
		return c.json({ detail: 'A subscription needs an endpoint and its two keys' }, 422);
	return c.json({ subscribed: true }, 201);
});

push.post('/api/v1/push/subscribe-native', signedIn, async (c) => {
	const device: NativePushRegistration = await c.req.json();
	if (!device.device_token || !['android', 'ios'].includes(device.platform))
		return c.json({ detail: 'A device needs a token and a platform' }, 422);
	return c.json({ subscribed: true }, 201);
});
