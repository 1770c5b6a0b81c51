import { local } from '../storage.ts';

/** The last day with an offer, and which one it was */
const KEY = 'ql_last_offer';

/** Whether anything was ever offered on this device. */
export const hasBeenOffered = () => local.get(KEY) !== null;

/** Answers whether an offer may be made: one a day, which may come again until it is answered. */
export function takeOfferTurn(offer: string): boolean {
	const today = new Date().toDateString();
	const turn = `${today}: ${offer}`;
	const last = local.get(KEY);
	if (last?.startsWith(today) && last !== turn) return false;
	local.set(KEY, turn);
	return true;
}
