/** For whole hundredths, which read as whole units. A currency that nobody knows is left out. */
export function moneyFormat(currency: string): (minor: number) => string {
	const isKnown = /^[a-z]{3}$/i.test(currency ?? '');
	const format = new Intl.NumberFormat(undefined, {
		...(isKnown && { style: 'currency', currency }),
		maximumFractionDigits: 0
	});
	return (minor) => format.format((minor || 0) / 100);
}
