import { expect, test } from 'vitest';
import { DevicePush } from './device-push.svelte.ts';

const yes = async () => true;
const no = async () => false;
const broken = async () => {
	throw new Error('broken');
};

test.each([
	['turned on', false, yes, true, ''],
	['blocked', false, no, false, 'Could not turn notifications on. '],
	['turned off', true, yes, false, ''],
	['not turned off', true, no, true, 'Could not turn notifications off '],
	['broken', true, broken, true, 'Something went wrong ']
])('push that is %s', async (_, before, answer, after, error) => {
	const push = new DevicePush({
		isPushAvailable: yes,
		isPushSubscribed: async () => before,
		enablePush: answer,
		disablePush: answer
	});
	await push.check();
	expect(push.subscribed).toBe(before);
	await push.toggle();
	expect(push).toMatchObject({ subscribed: after, toggling: false });
	expect(push.error.startsWith(error) && !!push.error === !!error).toBe(true);
});
