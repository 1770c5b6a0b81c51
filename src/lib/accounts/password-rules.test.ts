import { expect, test } from 'vitest';
import { passwordRequirementMessage } from './password-rules.ts';

test.each([
	[
		'',
		'Password needs at least 8 characters, one uppercase letter (A–Z), one lowercase letter (a–z) and one number (0–9).'
	],
	['abcdefgh', 'Password needs one uppercase letter (A–Z) and one number (0–9).'],
	['Abcdef1', 'Password needs at least 8 characters.'],
	['ÅÄÖÜ1234', 'Password needs one uppercase letter (A–Z) and one lowercase letter (a–z).'],
	[' Abcde1 ', null]
])('%j', (password, message) => {
	expect(passwordRequirementMessage(password)).toBe(message);
});
