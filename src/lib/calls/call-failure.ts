import { BUILD_ID } from '$app/env/public';
import { isCallIceLan, isCallRelayOnly } from './device.ts';

export type CallFailure = {
	at: string;
	callId: number | null;
	stage: 'place' | 'answer' | 'connect';
	name: string;
	message: string;
	stack: string | null;
	/** Host and path of the media server; its address can hold a token */
	wsEndpoint: string | null;
	iceServerCount: number;
	relayOnly: boolean;
	iceLan: boolean;
	mediaPath: string | null;
	userAgent: string;
	build: string;
	ringAudio: string;
};

export function wsEndpointOf(address: string | null | undefined): string | null {
	const url = address ? URL.parse(address) : null;
	return url && url.host + (url.pathname === '/' ? '' : url.pathname);
}

type Context = {
	callId?: number | null;
	wsUrl?: string;
	iceServerCount?: number;
	mediaPath: string | null;
	ringAudio: string;
};

export function describeCallFailure(
	stage: CallFailure['stage'],
	error: unknown,
	{ callId, wsUrl, iceServerCount, mediaPath, ringAudio }: Context
): CallFailure {
	const isError = error instanceof Error;
	return {
		at: new Date().toISOString(),
		callId: callId ?? null,
		stage,
		name: isError ? error.name : typeof error,
		message: isError ? error.message : String(error),
		stack: (isError && error.stack?.split('\n').slice(0, 4).join('\n')) || null,
		wsEndpoint: wsEndpointOf(wsUrl),
		iceServerCount: iceServerCount ?? 0,
		relayOnly: isCallRelayOnly(),
		iceLan: isCallIceLan(),
		mediaPath,
		userAgent: navigator.userAgent || 'unknown',
		build: BUILD_ID,
		ringAudio
	};
}

/** The report that somebody sends to support. */
export function formatCallFailure(failure: CallFailure): string {
	const flags = `${failure.relayOnly ? ', relay-only' : ''}${failure.iceLan ? ', lan-ice' : ''}`;
	const rows = {
		when: failure.at,
		call: failure.callId ?? 'unknown',
		stage: failure.stage,
		error: `${failure.name}: ${failure.message}`,
		livekit: failure.wsEndpoint ?? 'unknown',
		ice: `${failure.iceServerCount} server(s)${flags}`,
		path: failure.mediaPath ?? 'never established',
		build: failure.build,
		ring: failure.ringAudio,
		browser: failure.userAgent
	};
	const lines = Object.entries(rows).map(([label, value]) => `${label}:`.padEnd(11) + value);
	const stack = failure.stack ? ['', failure.stack] : [];
	return ['Quillora call failure', ...lines, ...stack].join('\n').trim();
}
