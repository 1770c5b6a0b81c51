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
	/** Whether it holds nothing that could be worked on */
	isTooShort: boolean;
	recordedAt: Date;
	send(
		signal: AbortSignal,
		onProgress: (progress: UploadProgress) => void
	): Promise<MediaUploadResult>;
	/** After a failure: says where the recording is now, unless it is lost. */
	keepAfter(failure: unknown): string;
	/** Its user wants another one. */
	discard(): void;
	/** Its page has gone. */
	leave(): void;
};
