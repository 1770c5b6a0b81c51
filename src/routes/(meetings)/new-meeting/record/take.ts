import type { MediaUploadResult, UploadProgress } from '#lib/meetings/intake/media-upload.ts';

/** What is told about a recording beside its bytes. */
export type AboutRecording = {
	title: string;
	description: string;
	language: string;
	meeting_type: string;
	team_id?: string;
	project_id?: number;
	tags?: string;
};

/** A finished recording, which lies on the device until the backend has it. */
export type Take = {
	sizeBytes: number;
	recordedAt: Date;
	send(
		signal: AbortSignal,
		onProgress: (progress: UploadProgress) => void
	): Promise<MediaUploadResult>;
	/** After a failure: answers whether it will be sent later by itself. */
	sendLater(failure: unknown): boolean;
	/** Its user wants another one. */
	discard(): void;
	/** Its user has gone to an earlier step, or else the page has. */
	leave(hasSteppedBack: boolean): void;
};
