/*
 * Serves the meeting page as prerendered HTML, its settings filled in.
 */
import { withSettings } from '../jitsi/with-settings.ts';
import page from './page.html?raw';

export const prerender = true;

export const GET = () =>
	new Response(withSettings(page), { headers: { 'Content-Type': 'text/html; charset=utf-8' } });
