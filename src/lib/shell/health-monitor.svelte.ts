import { apiUrl } from '../api/addresses.ts';

const TIME_LIMIT_MS = 10_000;
const FAILURES_UNTIL_DOWN = 2;
const POLL_MS = 60_000;
const POLL_WHILE_DOWN_MS = 15_000;

type Ask = (signal: AbortSignal) => Promise<Pick<Response, 'ok' | 'status'>>;

const askBackend: Ask = (signal) =>
	fetch(apiUrl('/health'), { cache: 'no-store', credentials: 'omit', signal });

/** Watches whether the backend can be reached. */
export class HealthMonitor {
	isChecking = $state(false);
	/** Null until there is a verdict, and again after a dismissal */
	isHealthy = $state<boolean | null>(null);
	consecutiveFailures = $state(0);
	lastCheckTime = $state<number | null>(null);
	lastError = $state<string | null>(null);

	#ask: Ask;
	#now: () => number;
	#started = false;
	#timer: ReturnType<typeof setTimeout> | undefined;

	constructor(ask = askBackend, now = Date.now) {
		this.#ask = ask;
		this.#now = now;
	}

	get isBackendDown() {
		return this.isHealthy === false && this.consecutiveFailures >= FAILURES_UNTIL_DOWN;
	}

	/** Starts watching, for as long as the page lives; further calls do nothing. */
	initialize() {
		if (this.#started) return;
		this.#started = true;
		void this.checkHealth();
		this.#scheduleCheck();
		window.addEventListener('online', () => {
			console.log('[HEALTH] Network online, checking backend...');
			void this.checkHealth();
		});
		document.addEventListener('visibilitychange', () => {
			if (document.visibilityState === 'visible') void this.checkHealth();
		});
	}

	async checkHealth(): Promise<boolean> {
		this.isChecking = true;
		const limit = new AbortController();
		const timer = setTimeout(() => limit.abort(new Error('Request timed out')), TIME_LIMIT_MS);
		try {
			const answer = await this.#ask(limit.signal);
			if (!answer.ok) throw new Error(`Health check returned ${answer.status}`);
			this.isHealthy = true;
			this.consecutiveFailures = 0;
			this.lastError = null;
			return true;
		} catch (error) {
			this.consecutiveFailures++;
			if (this.consecutiveFailures >= FAILURES_UNTIL_DOWN) this.isHealthy = false;
			this.lastError = (error as Error).message;
			return false;
		} finally {
			clearTimeout(timer);
			this.isChecking = false;
			this.lastCheckTime = this.#now();
		}
	}

	/** Hides the banner until the backend has failed twice more. */
	dismiss() {
		this.isHealthy = null;
		this.consecutiveFailures = 0;
	}

	stopPolling() {
		clearTimeout(this.#timer);
	}

	#scheduleCheck() {
		const pause = this.isHealthy === false ? POLL_WHILE_DOWN_MS : POLL_MS;
		this.#timer = setTimeout(async () => {
			await this.checkHealth();
			this.#scheduleCheck();
		}, pause);
	}
}

export const healthMonitor = new HealthMonitor();
