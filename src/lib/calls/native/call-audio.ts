import { registerPlugin } from '@capacitor/core';
import { getShellPlatform, isNativeShell } from '../../platform.ts';

type CallAudioPlugin = {
	/** Sets the phone up for a call, on the loudspeaker or the earpiece */
	start(options: { speaker: boolean }): Promise<unknown>;
	setSpeaker(options: { on: boolean }): Promise<unknown>;
	stop(): Promise<unknown>;
};

let registered: CallAudioPlugin | undefined;

async function call(run: (plugin: CallAudioPlugin) => Promise<unknown>, failure: string) {
	if (!isNativeShell() || !['android', 'ios'].includes(getShellPlatform())) return;
	try {
		await run((registered ??= registerPlugin<CallAudioPlugin>('CallAudio')));
	} catch (error) {
		console.warn(failure, error);
	}
}

export const startCallAudio = (speaker = false) =>
	call((plugin) => plugin.start({ speaker }), 'Unable to configure the native call audio session');

export const setCallAudioSpeaker = (on: boolean) =>
	call((plugin) => plugin.setSpeaker({ on }), 'Unable to change the native call audio route');

export const stopCallAudio = () =>
	call((plugin) => plugin.stop(), 'Unable to release the native call audio session');
