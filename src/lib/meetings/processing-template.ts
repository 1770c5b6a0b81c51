/** A preset of the backend for how a recording is processed. */
export type ProcessingTemplate = {
	id: string;
	name: string;
	description?: string | null;
	/** A short text shown before the name */
	icon?: string | null;
	recommended?: boolean;
	/** An estimate, as text */
	processing_time?: string | null;
	features?: { action_points?: boolean; meeting_minutes?: boolean };
	config?: {
		processing_steps?: Record<string, boolean | null>;
		quality?: Record<string, string | number | boolean | null>;
		anonymization?: Record<string, string | boolean | null>;
		ai_models?: Record<string, string | number | null>;
		output?: Record<string, string | boolean | null>;
		meeting_type?: string | null;
	};
};
