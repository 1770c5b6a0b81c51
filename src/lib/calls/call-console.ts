import { BUILD_ID } from '$app/env/public';
import { isFreezeGuardInstalled, lastResumeAt } from './connection/page-lifecycle.ts';
import {
	getDeviceId,
	isCallIceLan,
	isCallRelayOnly,
	setCallIceLan,
	setCallRelayOnly
} from './device.ts';
import type { CallMedia } from './media/call-media.svelte.ts';
import { formatCallStats } from './media/call-stats.ts';

/** For whoever looks into a bad call with the browser's console. */
export function offerInConsole(media: CallMedia) {
	const __qlCall = {
		setCallRelayOnly,
		relayOnly: isCallRelayOnly,
		setCallIceLan,
		iceLan: isCallIceLan,
		isFreezeGuardInstalled,
		roomState: () => media.roomState,
		lastResumeAt: () => lastResumeAt,
		getCallStats: () => media.stats,
		formatCallStats: () => formatCallStats(media.stats),
		build: BUILD_ID,
		deviceId: getDeviceId
	};
	Object.assign(window, { __qlCall });
}
