const reset = {
	title: 'Reset Password',
	heading: 'Reset password',
	missingToken: 'Invalid or missing reset token. Please request a new password reset.',
	invalid: 'This reset link is not valid.',
	intro: 'Choose a new password for your account.',
	submit: 'Reset password',
	submitting: 'Resetting password...',
	done: 'Your password has been changed.',
	success: 'Password reset successful.',
	loginMessage: 'Password reset successful. Please log in with your new password.'
};

const setup: typeof reset = {
	title: 'Set Your Password',
	heading: 'Set your password',
	missingToken: 'Invalid or missing token. Please contact support.',
	invalid: 'This setup link is not valid.',
	intro: 'Create a password to access your account.',
	submit: 'Set password',
	submitting: 'Setting password...',
	done: 'Your password is set.',
	success: 'Password set successfully.',
	loginMessage: 'Password set successfully. Please log in.'
};

/** A forgotten password is reset, the first one of an account is set up. */
export const texts = { reset, setup };
