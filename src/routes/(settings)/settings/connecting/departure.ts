import { onDestroy } from 'svelte';

/** Opens a provider's page, unless its address comes when the user has already gone elsewhere. */
export function departure(): (address: string) => void {
	let isHere = true;
	onDestroy(() => (isHere = false));
	return (address) => {
		if (isHere) location.assign(address);
	};
}
