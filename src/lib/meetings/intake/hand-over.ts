import { path } from '../../api/path.ts';
import { local } from '../../storage.ts';
import type { MediaUploadResult } from './media-upload.ts';

/** What the latest upload was made from. */
export type UploadSource = 'import' | 'record' | 'notes' | 'youtube';

/** Forgets the last upload, since the processing page would follow it. */
export function beginHandOver(source: UploadSource) {
	local.remove('lastDocumentId');
	local.remove('documentUuid');
	local.set('processingType', source);
}

/** Remembers an upload for the processing page, and answers the page that shows its meeting. */
export function handOver({ meeting_id, document_id, uuid }: MediaUploadResult): string {
	if (document_id) local.set('lastDocumentId', String(document_id));
	const id = meeting_id || document_id || uuid;
	return id ? path`/meeting/${id}` : '/meeting-card';
}

export const lastUploadUuid = () => local.get('documentUuid');
export const keepUploadUuid = (uuid: string) => local.set('documentUuid', uuid);

/** Names the last upload in questions about it. */
export const lastUpload = () => lastUploadUuid() || local.get('lastDocumentId');

export const lastUploadSource = () => local.get('processingType') ?? 'import';
