import { apiUrl } from '../../api/addresses.ts';

/** The address of a recording, which the backend may name by its path alone. */
export const toApiUrl = (url: string) => (url.startsWith('http') ? url : apiUrl(url));

export const isPlaylist = (url: string) => /\.m3u8([?#]|$)|master\.m3u8/.test(url);

/** Where the phone shell's own HTTP client fetches what the page asks for, with the real address in "u" */
const BRIDGE_PATH = '/_capacitor_http_interceptor_';

/** The real address of an answer that came through the phone shell, whose parts are relative to it. */
export function unwrapBridgeUrl(answered: string, asked: string): string {
	const { origin } = location;
	const url = URL.parse(answered || asked, location.href);
	const isBridge = url?.origin === origin && url.pathname.startsWith(BRIDGE_PATH);
	const real = isBridge ? URL.parse(url.searchParams.get('u') || url, location.href) : url;
	return !real || real.origin === origin ? asked : real.href;
}
