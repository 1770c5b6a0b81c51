/**
 * Work that a reload of the page would destroy, such as a recording or an upload.
 * The register lives on the window because the page bootstrap, which is no module, asks it too.
 */
declare global {
	interface Window {
		__qlReloadHolds?: Set<symbol>;
	}
}

/** Fires on the window when the last hold is released. */
export const RELOAD_FREE_EVENT = 'ql-reload-free';

/**
 * Holds back automatic reloads until the returned function is called: once the work is safe, since
 * the page may go at that moment. Calling it again does nothing.
 */
export function holdReload(reason: string): () => void {
	const holds = (window.__qlReloadHolds ??= new Set());
	const hold = Symbol(reason);
	holds.add(hold);
	return () => {
		if (holds.delete(hold) && holds.size === 0) window.dispatchEvent(new Event(RELOAD_FREE_EVENT));
	};
}

export const isReloadHeld = (): boolean => (window.__qlReloadHolds?.size ?? 0) > 0;
