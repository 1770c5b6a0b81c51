import { registerPlugin } from '@capacitor/core';
import { getShellPlatform } from '../../platform.ts';

/** A recording that lies on the phone. */
export type NativeRecording = {
	/** Where; it names the recording in every question about it */
	path: string;
	fileName: string;
	mimeType: string;
	sizeBytes: number;
};

/** All times in milliseconds, by the phone's clock. */
export type NativeRecorderStatus = {
	/** Also while it is paused */
	active: boolean;
	paused?: boolean;
	path?: string;
	startedAt?: number;
	/** Without the pause under way */
	totalPausedMs?: number;
	pauseStartMs?: number;
};

/** The app's own plug-in: it records in the background and with the screen locked. */
export type AndroidRecorder = {
	startRecording(): Promise<void>;
	stopRecording(): Promise<NativeRecording>;
	pauseRecording(): Promise<unknown>;
	resumeRecording(): Promise<unknown>;
	/** From 0 to 32767 */
	getAmplitude(): Promise<{ amplitude: number }>;
	getStatus(): Promise<NativeRecorderStatus>;
	/** What became of a recording that was stopped from its notification */
	getCompletedResult(): Promise<{ hasResult: boolean } & Partial<NativeRecording>>;
	/** May include the one under way */
	listRecordings(): Promise<{ recordings?: Omit<NativeRecording, 'mimeType'>[] }>;
	/** The bytes in base64, at most `length` of them */
	readRecordingChunk(part: {
		path: string;
		offset: number;
		length: number;
	}): Promise<{ bytesRead: number; data: string }>;
	deleteRecording(recording: { path: string }): Promise<void>;
};

export const androidRecorder = registerPlugin<AndroidRecorder>('AndroidAudioRecorder');

export const isNativeRecorderAvailable = () => getShellPlatform() === 'android';
