import { fetchWithAuth } from '../api/fetch-with-auth.ts';
import { apiClient, thinking } from '../api/json.ts';
import { tidied } from '../api/list.ts';
import { path } from '../api/path.ts';
import type { ContractEditorState } from './contract-editor.ts';
import type { MeetingContractReadiness } from './contract.ts';

/** A contract was to be drafted from a meeting in which nothing was agreed. */
export class NoAgreementError extends Error {
	name = 'NoAgreementError';
	readiness: MeetingContractReadiness;
	meetingName: string;

	constructor(message: string, readiness: MeetingContractReadiness, meetingName = '') {
		super(message);
		this.readiness = readiness;
		this.meetingName = meetingName;
	}
}

async function read(address: string, failure: string, mayBeMissing: boolean) {
	const response = await fetchWithAuth(address);
	if (mayBeMissing && (response.status === 404 || response.status === 204)) return null;
	if (!response.ok) throw new Error(`${failure}: ${response.status}`);
	return tidied(await response.json());
}

export const getLatestContract = (meetingId: number) =>
	read(path`/api/v1/meetings/${meetingId}/contract/latest`, 'Failed to get latest contract', true);

export const getEnhancedContract = (meetingId: number) =>
	read(path`/api/v1/meetings/${meetingId}/contract/enhanced`, 'Failed to get contract', true);

export const getContractReadiness = (meetingId: number): Promise<MeetingContractReadiness> =>
	read(
		path`/api/v1/meetings/${meetingId}/contract/readiness`,
		'Failed to check contract readiness',
		false
	);

type Refused = {
	error?: string;
	message?: string;
	readiness?: MeetingContractReadiness;
	meeting_name?: string;
};

/** Answers under one of several names. */
export type DraftedContract = Partial<ContractEditorState> & {
	id?: number;
	contractId?: number;
	current_markdown_content?: string;
};

/** `force` drafts even when nothing was agreed in the meeting; otherwise that is a `NoAgreementError`. */
export async function createContractEditorFromMeeting(
	meetingId: number,
	title: string | undefined,
	contractType: string,
	force = false
): Promise<DraftedContract> {
	const address = path`/api/v1/contracts/from-meeting/${meetingId}/editor`;
	const response = await fetchWithAuth(address, {
		...thinking,
		method: 'POST',
		headers: { 'Content-Type': 'application/json' },
		body: JSON.stringify({ title, contract_type: contractType, force })
	});
	if (response.ok) return tidied(await response.json());
	const text = await response.text();
	if (response.status === 409) {
		const { error, message, readiness = {}, meeting_name } = refusedIn(text);
		if (error === 'no_agreement_in_meeting')
			throw new NoAgreementError(
				message || 'This meeting does not appear to contain an agreement.',
				readiness,
				meeting_name
			);
	}
	throw new Error(`Failed to create contract: ${response.status} - ${text}`);
}

function refusedIn(text: string): Refused {
	try {
		return JSON.parse(text)?.detail ?? {};
	} catch {
		return {};
	}
}

export function submitContractAudioAnswer(meetingId: number, audio: Blob) {
	const form = new FormData();
	form.append('audio', audio, 'answer.webm');
	return apiClient.postForm<{ transcription?: string; answer?: string }>(
		path`/api/v1/meetings/${meetingId}/contract/answer`,
		form,
		{
			failure: ({ status }, { text }) => `Failed to submit audio answer: ${status} - ${text}`
		}
	);
}
