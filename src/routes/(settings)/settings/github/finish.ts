import { messageOf } from '#lib/api/refusal.ts';
import type { Outcome } from '../connecting/outcome.ts';
import { repositoryCount, type GitHubInstallResult } from './github.ts';
import { completeGitHubInstall, linkGitHubAuthorization } from './requests.ts';

const SUCCESS_MS = 1500;

const finishRequests = { completeGitHubInstall, linkGitHubAuthorization };

/** GitHub sends people back after an installation, or after they have said who they are. */
export async function finishGitHub(
	answer: URLSearchParams,
	requests = finishRequests
): Promise<Outcome> {
	const [code, state, installation_id, setup_action] = [
		'code',
		'state',
		'installation_id',
		'setup_action'
	].map((key) => answer.get(key) ?? '') as [string, string, string, string];
	if (!code)
		return failed(
			'GitHub sent no authorization code. The App needs “Request user authorization (OAuth) during installation” enabled.'
		);
	if (!state)
		return failed('GitHub sent an incomplete response. Start the connection again from settings.');
	return installation_id
		? outcomeOf(
				requests.completeGitHubInstall({ installation_id, code, state, setup_action }),
				'Could not finish connecting GitHub.'
			)
		: outcomeOf(requests.linkGitHubAuthorization(code, state), 'Could not connect GitHub.');
}

const failed = (text: string): Outcome => ({ failed: true, text });

async function outcomeOf(
	request: Promise<GitHubInstallResult>,
	otherwise: string
): Promise<Outcome> {
	try {
		const { repositories } = await request;
		return {
			text: `${repositoryCount(repositories?.length ?? 0)} available. Taking you back to settings to pick which ones to read.`,
			next: { key: { github_connected: 1 }, ms: SUCCESS_MS }
		};
	} catch (failure) {
		return failed(`${messageOf(failure, otherwise)} Start again from settings.`);
	}
}
