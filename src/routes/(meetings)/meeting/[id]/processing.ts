/** What the page shows of a meeting; only a ready one has its tabs. */
export type View = 'awaiting' | 'processing' | 'failed' | 'ready';

export type ProcessingStep = {
	name: 'initializing' | 'extracting' | 'summarizing' | 'completed';
	label: string;
	description: string;
};

const steps = {
	initializing: {
		name: 'initializing',
		label: 'Initializing',
		description: 'Preparing your meeting...'
	},
	extracting: {
		name: 'extracting',
		label: 'Processing audio/video',
		description: 'Processing your recording...'
	},
	summarizing: {
		name: 'summarizing',
		label: 'Writing summary',
		description: 'Generating a concise summary...'
	},
	completed: { name: 'completed', label: 'Completed', description: 'Your meeting is ready.' }
} satisfies Record<string, ProcessingStep>;

const stepByStatus = new Map<string, ProcessingStep>([
	['processing', steps.extracting],
	['transcribed', steps.summarizing],
	['summarized', steps.completed],
	['completed', steps.completed]
]);

export const stepOf = (status: string) => stepByStatus.get(status) ?? steps.initializing;

export const isDone = (status: string | null | undefined) =>
	status === 'completed' || status === 'summarized';

const views = new Map<string, View>([
	['completed', 'ready'],
	['summarized', 'ready'],
	['failed', 'failed'],
	['awaiting_recording', 'awaiting']
]);

export const viewOf = (status: string): View => views.get(status) ?? 'processing';

type Status = string | null | undefined;

/** A meeting at work wins over its media; one that is over counts as its media, if that still works. */
export function resolveMeetingStatus(meeting: Status, media: Status): string {
	if (meeting && !isDone(meeting) && meeting !== 'failed') return meeting;
	if (media && !isDone(media) && media !== 'failed' && media !== 'error') return media;
	return meeting || media || 'initializing';
}
