export type ProcessingStage = { label: string; description: string; percentage: number };

const initializing: ProcessingStage = {
	label: 'Initializing',
	description: 'Setting up the processing environment',
	percentage: 5
};

/** By the status that the backend gives */
const stages = new Map<string, ProcessingStage>([
	[
		'queued',
		{
			label: 'In Queue',
			description: 'Your meeting is queued for processing',
			percentage: 10
		}
	],
	[
		'uploading',
		{
			label: 'Uploading',
			description: 'Transferring your file to our servers',
			percentage: 20
		}
	],
	[
		'processing',
		{ label: 'Processing', description: 'Your meeting is being processed', percentage: 40 }
	],
	[
		'analyzing',
		{ label: 'Analyzing', description: 'Analyzing your meeting content', percentage: 50 }
	],
	[
		'transcribing',
		{ label: 'Transcribing', description: 'Converting speech to text', percentage: 60 }
	],
	[
		'summarizing',
		{ label: 'Summarizing', description: 'Creating a summary of your meeting', percentage: 70 }
	],
	[
		'extracting',
		{
			label: 'Extracting Action Points',
			description: 'Identifying action items from your meeting',
			percentage: 80
		}
	],
	[
		'finalizing',
		{ label: 'Finalizing', description: 'Putting everything together', percentage: 90 }
	],
	[
		'completed',
		{
			label: 'Completed',
			description: 'Your meeting has been processed successfully!',
			percentage: 100
		}
	],
	[
		'failed',
		{
			label: 'Failed',
			description: 'There was an error processing your meeting',
			percentage: 100
		}
	]
]);

export const stageOf = (status: string) => stages.get(status) ?? initializing;
