import { aside } from '#lib/api/aside.ts';
import { messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { answerOrOutcome } from '../lost-answer.ts';
import { Records } from '../records.svelte.ts';
import {
	countOf,
	repositoryCount,
	type GitHubConnection,
	type GitHubRepository,
	type GitHubSyncResult
} from './github.ts';
import * as gitHubRequests from './requests.ts';

const MESSAGE_MS = 6000;

export const textOf = (failure: unknown) => messageOf(failure, 'Something went wrong.');

export function syncMessage(
	{ commits_stored, repositories_synced }: GitHubSyncResult,
	selected: number
): string {
	if (commits_stored > 0)
		return `Stored ${countOf(commits_stored, 'commit', 'commits')} from ${repositoryCount(repositories_synced)}.`;
	return selected
		? 'No commits stored. Nothing new in the last 7 days on the selected repositories.'
		: 'No commits stored. No repository is selected yet.';
}

/** The repositories whose commits are read. */
export class GitHubIntegration {
	readonly report = new StepReport(MESSAGE_MS);
	readonly connections: Latest<GitHubConnection[]>;
	readonly repositories: Records<GitHubRepository>;
	/** Which of GitHub's pages is being opened */
	opening = $state<'install' | 'authorize'>();
	syncing = $state(false);
	disconnecting = $state(false);
	readonly #requests: typeof gitHubRequests;
	readonly #leaveFor: (address: string) => void;

	constructor(leaveFor: (address: string) => void, requests = gitHubRequests) {
		this.#requests = requests;
		this.#leaveFor = leaveFor;
		this.connections = new Latest(requests.listGitHubConnections);
		this.repositories = new Records(requests.listGitHubRepositories);
	}

	get connection() {
		return this.connections.data?.[0];
	}
	get selectedCount() {
		return this.repositories.shown.filter(({ is_selected }) => is_selected).length;
	}
	get error() {
		return this.connections.error ?? this.repositories.error;
	}

	load = async () => {
		if ((await this.connections.load()) && this.connection) await this.repositories.read();
		if (this.error) console.error('Failed to load GitHub integration:', this.error);
	};

	install = () => this.#open('install', this.#requests.getGitHubInstallUrl);
	authorize = () => this.#open('authorize', this.#requests.getGitHubAuthorizeUrl);

	async #open(page: 'install' | 'authorize', findAddress: () => Promise<string>) {
		if (this.opening) return;
		this.opening = page;
		this.report.clear();
		try {
			this.#leaveFor(await findAddress());
		} catch (failure) {
			const what = page === 'install' ? 'install' : 'authorization';
			console.error(`Failed to start GitHub ${what}:`, failure);
			this.report.fail(textOf(failure));
			this.opening = undefined;
		}
	}

	toggle = async ({ id, is_selected }: GitHubRepository) => {
		try {
			await this.repositories.change(id, { is_selected: !is_selected }, () =>
				this.#requests.setGitHubRepositorySelected(id, !is_selected)
			);
		} catch (failure) {
			console.error('Failed to update repository selection:', failure);
			this.report.fail(textOf(failure));
		}
	};

	sync = async () => {
		if (this.syncing) return;
		this.syncing = true;
		this.report.clear();
		try {
			const result = await this.#requests.syncGitHubCommits();
			// The commits are there, whatever becomes of the list
			await aside(this.repositories.read(), undefined);
			this.report.succeed(syncMessage(result, this.selectedCount));
		} catch (failure) {
			console.error('Failed to sync commits:', failure);
			this.report.fail(textOf(failure));
		}
		this.syncing = false;
	};

	disconnect = async () => {
		if (!this.connection || this.disconnecting) return;
		this.disconnecting = true;
		try {
			const { id } = this.connection;
			await answerOrOutcome(this.#requests.deleteGitHubConnection(id), async () => {
				const left = await this.#requests.listGitHubConnections();
				return !left.some((other) => other.id === id) || undefined;
			});
			this.connections.cancel([]);
			this.repositories.take([]);
			this.report.succeed('GitHub connection removed.');
			// There may be another, of a second account
			void this.load();
		} catch (failure) {
			console.error('Failed to delete GitHub connection:', failure);
			this.report.fail(textOf(failure));
		}
		this.disconnecting = false;
	};
}
