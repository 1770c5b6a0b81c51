import { getShellPlatform, isNativeShell } from '../platform.ts';
import { local } from '../storage.ts';
import { DEVICE_ID_KEY } from './keys.ts';

const browsers = ['Firefox', 'Chrome', 'Safari', 'Edge'];

/** This device's name in push registrations, made once. */
export function getPushDeviceId(): string {
	const stored = local.get(DEVICE_ID_KEY);
	if (stored) return stored;
	const kind = isNativeShell() ? getShellPlatform() : browserKind();
	const id = `${kind}-${Math.random().toString(36).slice(2, 15)}`;
	local.set(DEVICE_ID_KEY, id);
	return id;
}

function browserKind(): string {
	const agent = navigator.userAgent;
	const browser = browsers.find((name) => agent.includes(name))?.toLowerCase() ?? 'unknown';
	const isMobile = /Mobile|Android|iPhone|iPad|iPod/.test(agent);
	return `${browser}-${isMobile ? 'mobile' : 'desktop'}`;
}
