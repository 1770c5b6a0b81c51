import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { LayoutLoad } from './$types';

export const ssr = false;

export const load: LayoutLoad = () => ({ authenticated: authStore.isAuthenticated });
