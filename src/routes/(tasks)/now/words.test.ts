import { expect, test } from 'vitest';
import { actionHint } from './action-hint.ts';
import { readHours } from './hours.ts';

test.each([
	['  ', /^$/],
	['Blocked on legal', /^Blocked on Legal\. Stays/],
	['blocked on ', /^Blocked on someone\./],
	['blocked only today', /^Blocked on someone\./],
	['blocked on økonomi', /^Blocked on Økonomi\./],
	['split this after lunch', /^Split into two/],
	['not worth it, after  lunch ', /^Re-date after “lunch”/],
	['not worth it, ', /^Archive, with/],
	['won’t do', /^Archive, with/],
	['please stop suggesting this', /^Dismissed/],
	['after', /^Not something it can do yet/]
])('“%s” gives its hint', (sentence, hint) => expect(actionHint(sentence)).toMatch(hint));

test.each([
	['', undefined],
	[' 7,5 ', 7.5],
	['24', 24],
	['0', 0],
	['25', NaN],
	['-1', NaN],
	['1e1', NaN],
	['7.5.1', NaN],
	['abc', NaN]
])('“%s” hours', (typed, hours) => expect(readHours(typed)).toBe(hours));
