export const PASSWORD_MIN_LENGTH = 8;

export type PasswordRule = {
	id: string;
	label: string;
	/** The same demand for use inside a sentence */
	requirement: string;
	test: (password: string) => boolean;
};

export const passwordRules: PasswordRule[] = [
	{
		id: 'length',
		label: `At least ${PASSWORD_MIN_LENGTH} characters`,
		requirement: `at least ${PASSWORD_MIN_LENGTH} characters`,
		test: (password) => password.length >= PASSWORD_MIN_LENGTH
	},
	{
		id: 'uppercase',
		label: 'One uppercase letter (A–Z)',
		requirement: 'one uppercase letter (A–Z)',
		test: (password) => /[A-Z]/.test(password)
	},
	{
		id: 'lowercase',
		label: 'One lowercase letter (a–z)',
		requirement: 'one lowercase letter (a–z)',
		test: (password) => /[a-z]/.test(password)
	},
	{
		id: 'number',
		label: 'One number (0–9)',
		requirement: 'one number (0–9)',
		test: (password) => /[0-9]/.test(password)
	}
];

export function failingPasswordRules(password: string): PasswordRule[] {
	return passwordRules.filter((rule) => !rule.test(password));
}

/** What the password still lacks, in one sentence; null when nothing. */
export function passwordRequirementMessage(password: string): string | null {
	const missing = failingPasswordRules(password).map((rule) => rule.requirement);
	const last = missing.pop();
	if (!last) return null;
	return `Password needs ${missing.length ? `${missing.join(', ')} and ` : ''}${last}.`;
}

/** One text for each failing rule, as forms show them under the field. */
export function passwordIssues(password: string): string[] {
	return failingPasswordRules(password).map((rule) => `Password needs ${rule.requirement}`);
}
