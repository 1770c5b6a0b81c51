/** What a browser hands in to receive pushes. */
export type WebPushSubscription = {
	endpoint: string;
	/** Raw key bytes in base64url without padding */
	keys: { p256dh: string; auth: string };
	device_id: string;
	user_agent: string;
};

/** What a phone hands in; its call screen registers a token of its own. */
export type NativePushRegistration = {
	device_token: string;
	platform: 'android' | 'ios';
	device_id: string | null;
	app_build?: number;
	token_type?: 'voip';
};
