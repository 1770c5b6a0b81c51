/** Where the processing of an upload stands, and what came of it. */
export type MediaProcessingStatus = {
	uuid?: string;
	status?: 'uploaded' | 'processing' | 'completed' | 'failed' | 'error' | (string & {});
	/** False when nothing works on the upload; absent says nothing */
	processing?: boolean;
	is_transcribing?: boolean;
	is_transcribed?: boolean;
	is_summarizing?: boolean;
	is_summarized?: boolean;
	is_generating_action_items?: boolean;
	is_action_items_generated?: boolean;
	error_message?: string | null;
	error?: string | null;
	/** The meeting made from the upload */
	meeting_id?: number | null;
	/** The page of the document made from it */
	document_url?: string | null;
	title?: string | null;
	description?: string | null;
	created_at?: string | null;
	meeting?: { name?: string | null; description?: string | null; date?: string | null } | null;
	/** In seconds */
	duration?: number | null;
	author?: string | null;
	/** Name of the source file */
	media_file?: string | null;
	file_type?: string | null;
	privacy?: string | null;
	folder?: string | null;
	teams?: string[];
	assigned_team?: string | null;
	/** Anything but "audio" is a video */
	media_type?: 'audio' | 'video' | (string & {});
	hls_url?: string | null;
	media_url?: string | null;
	stream_url?: string | null;
	/** HTML */
	summary?: string | null;
	summary_format?: string | null;
	template_used?: string | null;
	template_name?: string | null;
	template_description?: string | null;
	processing_config?: UsedProcessingConfig | null;
	transcript?: MediaTranscriptSegment[] | null;
	notes?: { title: string; notes: string; imageSrc?: string; lastEdit?: string }[] | null;
	action_items?: { description?: string; role?: string | null; state?: string | null }[] | null;
};

export type MediaTranscriptSegment = {
	/** "01:05" or "00:01:05" */
	time?: string;
	/** In seconds */
	start_time?: number;
	speaker?: string | null;
	text: string;
};

/** The settings with which an upload was processed. */
export type UsedProcessingConfig = {
	meeting_type?: string;
	/** Anything but "local" is the cloud */
	processing_location?: string;
	output_format?: string;
	ai_models?: { summary_model?: string };
	anonymization_level?: string;
} & Partial<
	Record<
		| 'transcription_enabled'
		| 'summarization_enabled'
		| 'action_points_enabled'
		| 'sentiment_analysis_enabled'
		| 'topic_extraction_enabled'
		| 'include_timestamps'
		| 'group_by_topic'
		| 'anonymization_enabled'
		| 'anonymize_names'
		| 'anonymize_emails'
		| 'anonymize_phone_numbers'
		| 'anonymize_companies'
		| 'anonymize_locations',
		boolean
	>
>;
