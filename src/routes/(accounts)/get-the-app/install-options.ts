export type PhonePlatform = 'ios' | 'android';

/** What a release offers for download; what is absent isn't available yet. */
export type Release = {
	testflightUrl?: string;
	playUrl?: string;
	apk?: {
		url: string;
		version: string;
		megabytes: string;
		/** SHA-256 fingerprint of the signing key, 64 lower-case hexadecimal digits */
		keyFingerprint: string;
	};
};

export type InstallOption = {
	id: string;
	platform: PhonePlatform;
	label: string;
	url?: string;
	note: string;
	/** Why there is no link */
	pending?: string;
	detail?: string;
};

export function installOptions({ testflightUrl, playUrl, apk }: Release): InstallOption[] {
	return [
		{
			id: 'ios_testflight',
			platform: 'ios',
			label: 'Get it on TestFlight',
			url: testflightUrl,
			note: 'iPhone and iPad. Installs through Apple’s TestFlight app, free, with no App Store listing needed.',
			detail:
				'If TestFlight says the beta is not accepting testers, Apple’s review has not cleared yet. Try again in a day; the link does not change.'
		},
		{
			id: 'ios_app_store',
			platform: 'ios',
			label: 'Download on the App Store',
			note: 'The ordinary App Store install, once the public listing is live.',
			pending: 'Not submitted yet. TestFlight above is the way in for now.'
		},
		{
			id: 'android_play',
			platform: 'android',
			label: 'Get it on Google Play',
			url: playUrl,
			note: 'Android, through the Play Store, with normal Play updates. Your Google account has to be on the tester list first.',
			detail:
				'If Play says the link is not valid for your account, ask to be added, or use the direct download below instead.'
		},
		{
			id: 'android_apk',
			platform: 'android',
			label: 'Download the APK',
			url: apk?.url,
			note: 'Android 7.0 or newer, installed directly. This works for anyone, with no tester list.',
			detail: [
				apk && `Version ${apk.version}, ${apk.megabytes} MB.`,
				'This is the build that rings: an incoming call takes over the screen and keeps ringing, instead of making one notification sound. Android warns that the app is not from the Play Store, which is expected for a direct download.',
				apk &&
					`It is signed with Quillora’s own registered developer key; SHA-256 ${apk.keyFingerprint}.`
			]
				.filter(Boolean)
				.join(' ')
		}
	];
}
