/** Calls `run` with the last arguments once no call has come for `ms`. */
export function debounce<Args extends unknown[]>(run: (...args: Args) => void, ms: number) {
	let timer: ReturnType<typeof setTimeout> | undefined;
	const later = (...args: Args) => {
		clearTimeout(timer);
		timer = setTimeout(() => run(...args), ms);
	};
	later.cancel = () => clearTimeout(timer);
	return later;
}
