import { defineEnvVars } from '@sveltejs/kit/env';

const text = (fallback: string, description: string) => ({
	public: true as const,
	static: true as const,
	description,
	schema: (value: string | undefined): string => value || fallback
});

/** Every deployment setting of the app; all are read when it is built. */
export const variables = defineEnvVars({
	API_BASE: text('', 'Origin of the backend, https://...; empty when it shares the origin'),
	WEB_URL: text('', 'Address of the web app for shared links; empty when it is the page’s own'),
	PRODUCT_DOMAIN: text('quillora.test', 'Domain whose hosts may receive the sign-in'),
	MEETING_HOST: text('', 'Address of the Jitsi Meet deployment; empty means no video meetings'),
	BUILD_ID: text('dev', 'Label of this build, sent with every request'),
	CRASH_REPORTER_DSN: text('', 'Address of the crash-reporting project; empty switches it off'),
	TERMS_URL: text('/help#terms', 'Target of "Terms of Use"'),
	PRIVACY_URL: text('/help#privacy', 'Target of "Privacy Policy"'),
	DESIGNER_NAME: text('the Quillora team', 'Credited designer'),
	DESIGNER_URL: text('/help', 'Target of the designer’s name'),
	FOOTER_TEXT: text('© Quillora', 'Closing notice of the footer'),
	CONTACT_EMAIL: text('hello@quillora.test', 'Contact address'),
	IOS_BETA_URL: text('', 'Invitation link of the iOS beta'),
	ANDROID_TEST_URL: text('', 'Store link of the Android test track'),
	APK_URL: text('', 'Direct download of the Android package'),
	APK_VERSION: text('', 'Its version'),
	APK_MEGABYTES: text('', 'Its size'),
	APK_KEY_FINGERPRINT: text('', 'SHA-256 fingerprint of its signing key, lower-case hexadecimal'),
	CONTACT_URL: text('mailto:hello@quillora.test', 'Target of the contact address')
});
