import type { MediaProcessingStatus } from '#lib/meetings/media-status.ts';

export type Stage = { label: string; description: string; percent: number };

const words = {
	initializing: ['Initializing', 'Preparing your media for processing...'],
	extracting: ['Extracting Audio', 'Extracting and processing audio from your media...'],
	summarizing: ['Creating Summary', 'Analyzing content and generating summary...'],
	generating: ['Generating Insights', 'Creating detailed insights from your content...'],
	finalizing: ['Finalizing', 'Putting everything together...']
};

const stage = (name: keyof typeof words, percent: number): Stage => {
	const [label, description] = words[name];
	return { label: label!, description: description!, percent };
};

export const firstStage = stage('initializing', 0);

/** How far the work on an upload is; undefined where the answer doesn't say. */
export function stageOf(media: MediaProcessingStatus): Stage | undefined {
	if (media.status === 'uploaded') return stage('initializing', 10);
	if (media.status !== 'processing') return;
	if (media.is_action_items_generated) return stage('finalizing', 90);
	if (media.is_summarized) return stage('generating', 80);
	if (media.is_transcribed) return stage('summarizing', 60);
	if (media.is_transcribing) return stage('extracting', 30);
	return stage('initializing', 20);
}

/** Whether nothing works on an upload that is said to be worked on. */
export const isStuck = (media: MediaProcessingStatus) =>
	media.status === 'processing' &&
	media.processing === false &&
	!media.is_transcribing &&
	!media.is_transcribed &&
	!media.is_summarizing &&
	!media.is_summarized &&
	!media.is_generating_action_items &&
	!media.is_action_items_generated;
