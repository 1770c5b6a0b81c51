import { createECDH } from 'node:crypto';
import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled } from '../request.ts';
import { secret } from '../secrets.ts';

// Devices keep what they subscribed to, so the key stays the same
const vapidKeys = createECDH('prime256v1');
vapidKeys.setPrivateKey(secret('push'), 'base64');

const noSubscription = 'A subscription needs an endpoint and its two keys';
const subscription = v.object({
	endpoint: v.pipe(v.string(noSubscription), v.url(noSubscription)),
	keys: v.object({ p256dh: filled(noSubscription), auth: filled(noSubscription) }, noSubscription)
});

const noDevice = 'A device needs a token and a platform';
const device = v.object({
	device_token: filled(noDevice),
	platform: v.picklist(['android', 'ios'], noDevice)
});

/** Checks what devices register; nothing on this machine sends pushes, so nothing is kept. */
export const push = new Hono<Signed>();

push.get('/api/v1/push/vapid-public-key', (c) =>
	c.json({ public_key: vapidKeys.getPublicKey('base64url') })
);

push.post('/api/v1/push/subscribe', signedIn, async (c) => {
	await bodyOf(c, subscription);
	return c.json({ subscribed: true }, 201);
});

push.post('/api/v1/push/subscribe-native', signedIn, async (c) => {
	await bodyOf(c, device);
	return c.json({ subscribed: true }, 201);
});
