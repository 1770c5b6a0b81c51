import { local } from '../storage.ts';

const DEVICE_ID_KEY = 'ql.call.device_id';
const RELAY_ONLY_KEY = 'ql_call_relay_only';
const ICE_LAN_KEY = 'ql_call_ice_lan';

let deviceId: string | undefined;

const newId = () =>
	// Only secure pages have it
	globalThis.crypto?.randomUUID?.() ??
	`d-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 12)}`;

/** This device's name in calls; it holds for the visit even where nothing can be stored. */
export function getDeviceId(): string {
	if (deviceId) return deviceId;
	const stored = local.get(DEVICE_ID_KEY);
	deviceId = stored?.trim() ? stored : newId();
	if (deviceId !== stored) local.set(DEVICE_ID_KEY, deviceId);
	return deviceId;
}

const isOn = (key: string) => local.get(key) === '1';

function set(key: string, on: boolean) {
	if (on) local.set(key, '1');
	else local.remove(key);
}

/** Whether media may flow through a relay only, which shows if the relay works. */
export const isCallRelayOnly = () => isOn(RELAY_ONLY_KEY);
export const setCallRelayOnly = (on: boolean) => set(RELAY_ONLY_KEY, on);

/** Whether the backend is asked for addresses in the local network too. */
export const isCallIceLan = () => isOn(ICE_LAN_KEY);
export const setCallIceLan = (on: boolean) => set(ICE_LAN_KEY, on);

/** Support can switch either flag by a link: "?relay=1", "?ice_lan=0". */
export function readFlagsFrom(search: string) {
	const query = new URLSearchParams(search);
	const flags = { relay: setCallRelayOnly, ice_lan: setCallIceLan };
	for (const [key, apply] of Object.entries(flags)) {
		const value = query.get(key);
		if (value === '1' || value === '0') apply(value === '1');
	}
}
