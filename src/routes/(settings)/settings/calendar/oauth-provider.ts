import { local, session } from '#lib/storage.ts';

const KEY = 'calendar_oauth_provider';

/**
 * Which provider's page somebody was sent to. Another tab may be connecting another one, so this tab
 * keeps its own; the device's is for a provider that comes back in a new tab.
 */
export const oauthProvider = {
	remember(provider: string) {
		session.set(KEY, provider);
		local.set(KEY, provider);
	},
	get: () => session.get(KEY) || local.get(KEY) || 'google',
	forget() {
		// The device's may be another tab's by now
		if (local.get(KEY) === oauthProvider.get()) local.remove(KEY);
		session.remove(KEY);
	}
};
