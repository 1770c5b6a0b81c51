export const PAGE_SIZE = 20;
const MOST_BUTTONS = 5;

export const pageCount = (total: number) => Math.ceil(total / PAGE_SIZE);

/** The pages that can be reached at once: from two before the current one on. */
export function pagesNear(page: number, count: number): number[] {
	const first = page <= 3 ? 1 : page - 2;
	return Array.from({ length: Math.min(count, MOST_BUTTONS) }, (_, slot) => first + slot).filter(
		(number) => number <= count
	);
}
