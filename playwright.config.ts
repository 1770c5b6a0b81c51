import { defineConfig } from '@playwright/test';
import { findChromium } from './scripts/chromium.js';

const port = Number(process.env.E2E_PORT || 4174);
// Names a server that runs already, such as the one with hot reloading
const running = process.env.E2E_URL;

export default defineConfig({
	testDir: 'e2e',
	fullyParallel: true,
	forbidOnly: !!process.env.CI,
	retries: process.env.CI ? 1 : 0,
	workers: 4,
	reporter: [['list']],
	timeout: 60_000,
	expect: { timeout: 10_000 },
	use: {
		baseURL: running ?? `http://localhost:${port}`,
		launchOptions: { executablePath: findChromium() },
		trace: 'retain-on-failure'
	},
	webServer: running
		? undefined
		: {
				command: `vite build --logLevel warn && node local-backend/serve.ts`,
				env: { PORT: String(port), MEETING_HOST: '/local/room' },
				url: `http://localhost:${port}/health`,
				timeout: 120_000
			}
});
