import { initCallKit } from './call-kit.svelte.ts';
import { initNativeCallRing } from './call-ring.svelte.ts';

/** Neither holds up the start of the app. */
export function startCallBridges() {
	void initCallKit();
	void initNativeCallRing();
}

export async function ringCall(id: number) {
	const { callService } = await import('../call-service.svelte.ts');
	await callService.incoming.announced(id);
}
