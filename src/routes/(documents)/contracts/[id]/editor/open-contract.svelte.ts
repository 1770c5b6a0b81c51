import { ConnectionError } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { TextSaver } from '#lib/text-saver.svelte.ts';
import { Conversation } from './chat/conversation.svelte.ts';
import * as contractRequests from './requests.ts';

export type FlowState = 'initializing' | 'type_selection' | 'generating' | 'editing';

type Requests = Pick<typeof contractRequests, 'getEditorState' | 'getVersions' | 'saveVersion'>;

const AUTO_SAVE_MS = 5000;
/** The label of a contract without a saved version */
export const NO_VERSION = '0.0.0';

/** The contract on the page with its text and versions. */
export class OpenContract {
	flowState = $state<FlowState>('initializing');
	loading = $state(true);
	/** Stands in the place of the editor */
	failure = $state('');
	id = $state.raw<number>();
	title = $state('Contract');
	/** As it reads after a "v" */
	version = $state(NO_VERSION);
	savedLabel = $state('Saved');
	/** What "Try again" does about the latest failure */
	retry = $state.raw(() => this.#autoSave());
	readonly versions = new Latest(() =>
		this.#requests.getVersions(this.id!).catch((error) => {
			console.error('Failed to load versions:', error);
			throw error;
		})
	);
	readonly conversation = new Conversation();
	/** Where the text is typed, and what holds its latest letters */
	editor = $state.raw<{ flush(): void }>();
	#saver = $state.raw<TextSaver<string>>();
	/** What replaces or reads the stored text at the moment */
	#steps = $state(0);
	#saveFailure: unknown;
	#hasLeft = false;
	readonly #requests: Requests;

	constructor(requests: Requests = contractRequests) {
		this.#requests = requests;
	}

	get text() {
		return this.#saver?.text ?? '';
	}
	get saving() {
		return this.#saver?.saving;
	}
	get hasLeft() {
		return this.#hasLeft;
	}
	/** What was typed now would be lost. */
	get isReadOnly() {
		return !this.#saver || this.#steps > 0;
	}

	type = (text: string) => this.#saver?.type(text);

	fail(failure: string) {
		this.failure = failure;
		this.loading = false;
	}

	/** Answers whether the contract stands here as the backend has it. */
	async load(id = this.id!): Promise<boolean> {
		try {
			await this.#read(id);
			return true;
		} catch (error) {
			console.error('Failed to load contract editor:', error);
			this.fail('Failed to load contract editor. Please try again.');
			return false;
		}
	}

	async #read(id: number) {
		const state = await this.#requests.getEditorState(id);
		this.title = state.title || 'Contract';
		this.take(id, state.current_markdown, String(state.current_version || NO_VERSION));
		this.conversation.take(state.chat_history);
	}

	/** Shows what the backend has, with what a reload caught of the typing. */
	take(id: number, markdown: string | null | undefined, version: string) {
		if (this.#hasLeft) return;
		const saver = id === this.id ? this.#saver! : this.#saverOf(id);
		this.id = id;
		this.#saver = saver;
		// An answer without a text takes none away
		const stored = markdown ?? '';
		if (stored.trim() || !saver.text.trim()) saver.open(stored);
		// An emptied text is never saved, so it doesn't come back either
		if (!saver.text.trim()) saver.replace(stored);
		this.version = version;
		this.flowState = 'editing';
		this.loading = false;
		void this.versions.load();
	}

	#saverOf = (id: number) =>
		new TextSaver<string>({
			place: `contract:${id}`,
			delayMs: AUTO_SAVE_MS,
			savesAlone: (text) => !!text.trim(),
			send: (text, message, options) => this.#send(id, text, message, options),
			failure: (error) => (error as Error).message
		});

	async #send(
		id: number,
		text: string,
		message: string | undefined,
		options: { keepalive: boolean }
	) {
		try {
			const answer = await this.#requests.saveVersion(id, text, message ?? 'Auto-save', options);
			this.version = String(answer.version_number ?? this.version);
		} catch (error) {
			console.error(message ? 'Failed to save version:' : 'Auto-save error:', error);
			this.#saveFailure = error;
			this.retry = message
				? () => void this.saveVersion(message).catch(() => {})
				: () => this.#autoSave();
			const failure = message
				? 'Could not save this version.'
				: 'Auto-save failed. Your changes are still only in this browser.';
			throw new Error(failure, { cause: error });
		}
		this.savedLabel = `${message ? 'Saved' : 'Auto-saved'} v${this.version}`;
		if (!message) this.conversation.say('system', `Auto-saved as version ${this.version}`);
	}

	#autoSave() {
		this.editor?.flush();
		if (this.text.trim()) void this.#saver!.save();
	}

	/** Fails with what kept the version from being saved. */
	async saveVersion(message: string) {
		this.editor?.flush();
		if (!(await this.#saver!.save(message))) throw this.#saveFailure;
		void this.versions.load();
	}

	/** Says in the header what became of something else than a save. */
	report(label: string) {
		this.savedLabel = label;
		this.saving?.succeed();
	}
	reportFailure(failure: string, retry: () => void) {
		this.retry = retry;
		this.saving?.fail(failure);
	}

	/**
	 * For what reads or replaces the stored text: it begins once that holds what was typed, and nobody
	 * types until it has ended.
	 */
	async withSavedText<Answer>(step: () => Promise<Answer>): Promise<Answer> {
		this.editor?.flush();
		return this.#alone(async () => {
			// What was emptied is never saved
			if (this.text.trim() && !(await this.#saver!.settle())) throw new Error();
			return step();
		});
	}

	/** For what takes back everything since the last version: what was typed returns only if it fails. */
	async withoutTyped<Answer>(step: () => Promise<Answer>): Promise<Answer> {
		this.editor?.flush();
		const saver = this.#saver!;
		const typed = saver.text;
		saver.replace(saver.saved);
		try {
			return await this.#alone(step);
		} catch (error) {
			if (typed !== saver.saved) saver.type(typed);
			throw error;
		}
	}

	async #alone<Answer>(step: () => Promise<Answer>): Promise<Answer> {
		this.#steps++;
		try {
			return await step();
		} catch (error) {
			// It may have worked all the same, and the next save would undo it
			if (error instanceof ConnectionError) await this.#read(this.id!).catch(() => {});
			throw error;
		} finally {
			this.#steps--;
		}
	}

	/** A text that the backend has written already */
	replace(markdown: string, version?: number) {
		this.#saver!.replace(markdown);
		this.version = String(version ?? this.version);
	}

	leave() {
		this.editor?.flush();
		this.#saver?.leave();
		this.#hasLeft = true;
	}
}
