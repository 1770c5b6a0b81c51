import { path } from '../../api/path.ts';
import { local } from '../../storage.ts';
import type { MediaUploadResult } from './media-upload.ts';

/** What the latest upload was made from. */
export type UploadSource = 'import' | 'record' | 'notes' | 'youtube';

/** Where the team, project and tags of the next meeting wait. */
export const UNSENT_CHOICES = 'unsent_meeting_choices';

/** Opens a source of new meetings with what waits there. */
export const intakePage = (source: 'import' | 'record-local') => `/new-meeting?source=${source}`;

/** Forgets the last upload, since the processing page would follow it. */
export function beginHandOver(source: UploadSource) {
	local.remove('lastDocumentId');
	local.remove('documentUuid');
	local.set('processingType', source);
}

/** Names the meeting that an upload has become. */
export const uploadKey = ({ meeting_id, document_id, uuid }: MediaUploadResult) =>
	meeting_id || document_id || uuid;

/** Remembers an upload for the processing page, and answers the page that shows its meeting. */
export function handOver(result: MediaUploadResult): string {
	if (result.document_id) local.set('lastDocumentId', String(result.document_id));
	const id = uploadKey(result);
	return id ? path`/meeting/${id}` : '/meeting-card';
}

export const lastUploadUuid = () => local.get('documentUuid');
export const keepUploadUuid = (uuid: string) => local.set('documentUuid', uuid);

/** Names the last upload in questions about it. */
export const lastUpload = () => lastUploadUuid() || local.get('lastDocumentId');

export const lastUploadSource = () => local.get('processingType') ?? 'import';
