import { defineConfig } from '@playwright/test';
import { findChromium } from './scripts/chromium.js';

const port = Number(process.env.E2E_PORT || 4174);
/** By number: where a name server doesn't answer, "localhost" can take 5 s for each request of a test */
const address = `http://127.0.0.1:${port}`;
// Names a server that runs already, such as the one with hot reloading
const running = process.env.E2E_URL;
/** `npm test` has built the app beside its other checks */
const build = process.env.E2E_BUILT ? '' : 'vite build --logLevel warn && ';

/** One set for all journeys: each further one would start browsers of its own */
const browserArgs = [
	// Each picture is encoded and drawn by the processor: a few are enough to be seen
	'--use-fake-device-for-media-stream=fps=5',
	'--use-fake-ui-for-media-stream',
	'--auto-select-desktop-capture-source=Entire screen',
	// The address bar's menus are pages themselves, and twice the work of the app's own. The list
	// replaces Playwright's, of which the first two matter here.
	'--disable-features=AvoidUnnecessaryBeforeUnloadCheckSync,PaintHolding,WebUIOmniboxPopup,WebUIOmniboxAimPopup,SpareRendererForSitePerProcess'
];

export default defineConfig({
	testDir: 'e2e',
	fullyParallel: true,
	forbidOnly: !!process.env.CI,
	// For a busy machine; a test that needs it again and again is mended
	retries: 1,
	workers: '100%',
	reporter: [['list']],
	timeout: 60_000,
	expect: { timeout: 10_000 },
	use: {
		baseURL: running ?? address,
		launchOptions: { executablePath: findChromium(), args: browserArgs },
		trace: 'on-first-retry'
	},
	webServer: running
		? undefined
		: {
				command: `${build}node local-backend/serve.ts`,
				env: { PORT: String(port), MEETING_HOST: '/local/room' },
				url: `${address}/health`,
				timeout: 300_000
			}
});
