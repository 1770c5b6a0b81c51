import type { ContractVersionDiff } from '#lib/documents/contract-editor.ts';
import { SAVED_DISPLAY_MS } from '#lib/ui/messages/save-state.svelte.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import type { OpenContract } from '../open-contract.svelte.ts';
import * as contractRequests from '../requests.ts';

type Requests = Pick<typeof contractRequests, 'restoreVersion' | 'compareVersions'>;

/** Brings versions back and compares them. */
export class VersionHistory {
	isOpen = $state(false);
	restoring = $state(false);
	comparing = $state(false);
	/** What is to be compared */
	versionA = $state<number | null>(null);
	versionB = $state<number | null>(null);
	comparison = $state.raw<ContractVersionDiff>();
	readonly report = new StepReport(SAVED_DISPLAY_MS);
	readonly #contract: OpenContract;
	readonly #requests: Requests;

	constructor(contract: OpenContract, requests: Requests = contractRequests) {
		this.#contract = contract;
		this.#requests = requests;
	}

	open = () => {
		this.report.clear();
		this.isOpen = true;
	};

	restore = async (version: number) => {
		if (this.restoring) return;
		this.restoring = true;
		this.report.clear();
		try {
			let before = Infinity;
			const isLoaded = await this.#contract.withSavedText(
				async () => {
					before = this.#contract.versionNumber;
					await this.#requests.restoreVersion(this.#contract.id!, version);
					return this.#contract.load();
				},
				() => this.#contract.versionNumber > before
			);
			if (isLoaded === false) return;
			this.report.succeed(`Version ${version} restored as the newest version.`);
			this.#contract.report(`Restored v${version}`);
		} catch (error) {
			console.error('Failed to restore version:', error);
			this.report.fail(`Could not restore version ${version}.`, () => this.restore(version));
		} finally {
			this.restoring = false;
		}
	};

	compare = async () => {
		const { versionA, versionB } = this;
		if (versionA === null || versionB === null)
			return this.report.fail('Pick two versions to compare.');
		if (this.comparing) return;
		this.comparing = true;
		this.report.clearFailure();
		try {
			this.comparison = await this.#requests.compareVersions(
				this.#contract.id!,
				versionA,
				versionB
			);
		} catch (error) {
			console.error('Failed to get diff:', error);
			this.report.fail('Could not generate that comparison.', this.compare);
		} finally {
			this.comparing = false;
		}
	};
}
