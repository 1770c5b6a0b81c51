import { fetchWithAuth } from '../api/fetch-with-auth.ts';
import { path } from '../api/path.ts';

/** A contract was to be drafted from a meeting in which nothing was agreed. */
export class NoAgreementError extends Error {
	name = 'NoAgreementError';
	readiness: unknown;
	meetingName: string;

	constructor(message: string, readiness: unknown, meetingName = '') {
		super(message);
		this.readiness = readiness;
		this.meetingName = meetingName;
	}
}

async function read(address: string, failure: string, mayBeMissing: boolean) {
	const response = await fetchWithAuth(address);
	if (mayBeMissing && (response.status === 404 || response.status === 204)) return null;
	if (!response.ok) throw new Error(`${failure}: ${response.status}`);
	return response.json();
}

export const getLatestContract = (meetingId: number) =>
	read(path`/api/v1/meetings/${meetingId}/contract/latest`, 'Failed to get latest contract', true);

export const getEnhancedContract = (meetingId: number) =>
	read(path`/api/v1/meetings/${meetingId}/contract/enhanced`, 'Failed to get contract', true);

export const getContractReadiness = (meetingId: number) =>
	read(
		path`/api/v1/meetings/${meetingId}/contract/readiness`,
		'Failed to check contract readiness',
		false
	);
