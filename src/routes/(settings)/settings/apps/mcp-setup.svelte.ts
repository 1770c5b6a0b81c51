import { messageOf } from '#lib/api/refusal.ts';
import { copyText } from '#lib/clipboard.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { fetchMcpSetup } from './requests.ts';

const COPIED_MS = 3000;

/** The configuration with which an MCP client connects; it holds a key, so it is kept nowhere. */
export class McpSetup {
	readonly #latest: Latest<{ config: unknown }>;
	readonly #report: StepReport;
	readonly #copy: typeof copyText;
	#timer?: ReturnType<typeof setTimeout>;
	copied = $state(false);
	/** Nothing could be copied, and the user has to do it */
	refused = $state(false);

	constructor(report: StepReport, fetchSetup = fetchMcpSetup, copy = copyText) {
		this.#latest = new Latest(fetchSetup);
		this.#report = report;
		this.#copy = copy;
	}

	get text() {
		return this.#latest.data && JSON.stringify(this.#latest.data.config, null, 2);
	}
	get generating() {
		return this.#latest.loading;
	}

	generate = async () => {
		this.#forgetCopy();
		await this.#latest.load();
		const { error } = this.#latest;
		if (error) this.#report.fail(messageOf(error, 'Could not generate setup config.'));
	};

	copy = async () => {
		const { text } = this;
		if (!text) return;
		const copied = await this.#copy(text);
		// It isn't the one that shows any more
		if (text !== this.text) return;
		this.#forgetCopy();
		this.copied = copied;
		this.refused = !copied;
		if (copied) this.#timer = setTimeout(() => (this.copied = false), COPIED_MS);
	};

	close = () => {
		this.#forgetCopy();
		this.#latest.cancel();
		this.#latest.data = undefined;
	};

	#forgetCopy() {
		clearTimeout(this.#timer);
		this.copied = this.refused = false;
	}
}
