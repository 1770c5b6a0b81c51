/** An account that the App is installed on. */
export type GitHubConnection = { id: number; account_login: string | null };

/** One that the App was granted. */
export type GitHubRepository = {
	id: number;
	/** Owner and name */
	full_name: string;
	is_private: boolean;
	/** Whether its commits are read */
	is_selected: boolean;
};

export type GitHubInstallResult = { repositories?: GitHubRepository[] | null };

export type GitHubSyncResult = { commits_stored: number; repositories_synced: number };

export const countOf = (count: number, one: string, many: string) =>
	`${count} ${count === 1 ? one : many}`;

export const repositoryCount = (count: number) => countOf(count, 'repository', 'repositories');
