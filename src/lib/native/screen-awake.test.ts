import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ScreenAwake } from './screen-awake.ts';

const shell = { isNativePlatform: () => true, getPlatform: () => 'android' };

beforeEach(() => {
	vi.stubGlobal('Capacitor', shell);
	vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => vi.unstubAllGlobals());

/** Does the steps ("+call" holds, "-call" releases) and answers what the phone was told. */
async function phoneAfter(steps: string, refusals = 0) {
	const told: string[] = [];
	const tell = (what: string) => async () => {
		told.push(what);
		if (refusals-- > 0) throw new Error('busy');
	};
	const screen = new ScreenAwake(() => ({ enable: tell('on'), disable: tell('off') }));
	for (const step of steps.split(' ')) await screen.set(step[0] === '+', step.slice(1));
	return told.join(' ');
}

test.each([
	['+call +recording -call -recording', 0, 'on off'],
	['+call +call -call', 0, 'on off'],
	['-call', 0, ''],
	['+call +recording', 1, 'on on'],
	['+call -call', 1, 'on']
])('%s, refused %d times, tells the phone "%s"', async (steps, refusals, told) => {
	expect(await phoneAfter(steps, refusals)).toBe(told);
});

test('a release while the phone is still switching on waits for it, and switches off', async () => {
	const told: string[] = [];
	const switched = Promise.withResolvers<void>();
	const screen = new ScreenAwake(() => ({
		enable: () => (told.push('on'), switched.promise),
		disable: async () => void told.push('off')
	}));
	void screen.set(true, 'call');
	await vi.waitFor(() => expect(told).toEqual(['on']));
	const released = screen.set(false, 'call');
	expect(told).toEqual(['on']);
	switched.resolve();
	await released;
	expect(told).toEqual(['on', 'off']);
});

test.each(['ios', 'web'])('nothing is told on %s', async (platform) => {
	vi.stubGlobal('Capacitor', { ...shell, getPlatform: () => platform });
	expect(await phoneAfter('+call -call')).toBe('');
});
