import { goto } from '$app/navigation';
import { apiUrl } from '#lib/api/addresses.ts';
import { refusalText } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { getCurrentUser } from '#lib/auth/current-user.ts';
import { loginWithOAuth2Form } from '#lib/auth/session.ts';
import type { User } from '#lib/auth/user.ts';
import { local, session } from '#lib/storage.ts';
import { inAppTarget, isSafeHandOff, loginErrorMessage, mcpCallbackUrl } from './targets.ts';

const TEMP_ID_KEY = 'quillora_temp_id';
const PENDING_MCP_KEY = 'pending_mcp_auth';

type PasswordCredentialType = new (data: { id: string; password: string }) => Credential;

function rememberPassword(id: string, password: string) {
	const { PasswordCredential } = window as { PasswordCredential?: PasswordCredentialType };
	if (!PasswordCredential) return;
	// Not awaited: the browser may ask, and the sign-in goes on meanwhile
	void Promise.resolve()
		.then(() => navigator.credentials.store(new PasswordCredential({ id, password })))
		.catch(() => {});
}

/** One visit of the login page: where it leads, and what is handed over on the way. */
export class SignIn {
	message = $state('');
	mcpError = $state('');
	busy = $state(false);
	#stage = $state<'form' | 'ask' | 'connecting'>('form');
	notice: string;
	registered: boolean;
	#target = '/';
	#newUser: boolean;
	#tempId: string | null = null;
	#mcpAuthId: string | null;

	/** "ask" and "connecting" are for somebody who arrives signed in on behalf of an outside client */
	get stage() {
		// What was stored of the sign-in may turn out to have ended
		return authStore.isAuthenticated ? this.#stage : 'form';
	}

	constructor(keys: Pick<URLSearchParams, 'get'>) {
		this.#target = inAppTarget(keys.get('redirect')) ?? '/';
		this.#newUser = keys.get('new_user') === 'true';
		this.#mcpAuthId = keys.get('mcp_auth');
		this.registered = keys.get('registered') === 'true';
		this.notice = this.#mcpAuthId
			? 'Log in to connect Claude Code to your Quillora brain.'
			: (keys.get('message') ?? '');
		if (this.#mcpAuthId) {
			if (authStore.isAuthenticated) {
				this.#stage = 'ask';
				return;
			}
			session.set(PENDING_MCP_KEY, this.#mcpAuthId);
		}
		this.#tempId = keys.get('temp_id') || local.get(TEMP_ID_KEY);
		if (this.#tempId) console.log('[LOGIN] Found temp_id, will claim after login');
	}

	/** The signed-in visitor lets the outside client in. */
	async connect() {
		if (!this.#mcpAuthId || !authStore.token) return;
		this.#stage = 'connecting';
		const left = await this.#completeMcpAuthorization(this.#mcpAuthId, authStore.token);
		if (!left) this.#stage = 'form';
	}

	/** Answers whether the person is on the way to the next page. */
	async submit(username: string, password: string): Promise<boolean> {
		this.#stage = 'form';
		this.busy = true;
		this.message = '';
		try {
			console.log('[LOGIN_PAGE] Calling loginWithOAuth2Form with username: ', username);
			const tokens = await loginWithOAuth2Form(username, password);
			authStore.signIn(tokens);
			rememberPassword(username, password);
			const user = await getCurrentUser();
			await this.#leave(tokens.access_token, user);
			return true;
		} catch (failure) {
			console.error('[LOGIN_PAGE] Login error:', failure);
			this.message = loginErrorMessage(failure);
			this.busy = false;
			return false;
		}
	}

	async #leave(token: string, user: User | null) {
		// Decided before a claimed capture changes the target
		const explicit = this.#target !== '/';
		if (this.#tempId && (await this.#claimCapture(this.#tempId, token))) this.#target = '/capture';
		if (!explicit && (this.#newUser || user?.onboarding_completed === false))
			this.#target = '/onboarding';

		const pending = session.get(PENDING_MCP_KEY) ?? this.#mcpAuthId;
		if (pending) {
			session.remove(PENDING_MCP_KEY);
			if (await this.#completeMcpAuthorization(pending, token)) return;
		}
		console.log(
			'[LOGIN_PAGE] Login successful, invalidating data and redirecting to: ',
			this.#target
		);
		await goto(this.#target, { refreshAll: true, replace: true });
	}

	/** Makes what was said on the try-out page the property of the person now signed in. */
	async #claimCapture(temp_id: string, token: string): Promise<boolean> {
		try {
			const response = await fetch(apiUrl('/api/v1/try-it-out/claim'), {
				method: 'POST',
				headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
				body: JSON.stringify({ temp_id })
			});
			if (!response.ok) {
				console.warn('[LOGIN_PAGE] Failed to claim atoms:', await response.text());
				return false;
			}
			const { atoms } = await response.json().catch(() => ({}));
			console.log('[LOGIN_PAGE] Successfully claimed atoms:', atoms?.length ?? 0);
			local.remove(TEMP_ID_KEY);
			return true;
		} catch (error) {
			console.error('[LOGIN_PAGE] Error claiming atoms:', error);
			return false;
		}
	}

	/** Answers whether the browser is on its way to the outside client. */
	async #completeMcpAuthorization(id: string, token: string): Promise<boolean> {
		this.mcpError = '';
		try {
			const response = await fetch(mcpCallbackUrl(id), {
				headers: { Authorization: `Bearer ${token}`, Accept: 'application/json' }
			});
			if (!response.ok) {
				const reason = refusalText(await response.json().catch(() => null));
				throw new Error(reason ?? `Status ${response.status}`);
			}
			const redirect_uri = (await response.json().catch(() => null))?.redirect_uri;
			if (!redirect_uri) throw new Error('No redirect URI returned by server');
			if (!isSafeHandOff(redirect_uri)) throw new Error('The redirect URI is not safe to open');
			location.assign(redirect_uri);
			return true;
		} catch (error) {
			console.error('[LOGIN] MCP OAuth callback failed:', error);
			const reason = (error as Error).message || 'Unknown error';
			this.mcpError = `Could not connect to Claude Code: ${reason}. Please try again.`;
			return false;
		}
	}
}
