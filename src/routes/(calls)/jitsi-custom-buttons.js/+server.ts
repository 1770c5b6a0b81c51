/*
 * Serves the meeting page's script as prerendered JavaScript, its settings filled in.
 */
import { withSettings } from '../jitsi/with-settings.ts';
import script from './script.js?raw';

export const prerender = true;

export const GET = () =>
	new Response(withSettings(script), { headers: { 'Content-Type': 'text/javascript' } });
