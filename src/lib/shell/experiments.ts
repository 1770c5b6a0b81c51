/** An experimental feature as the backend reports it for the signed-in user. */
export type Experiment = {
	/** "calls" switches in-app calling on */
	id: string;
	title: string;
	description: string;
	enabled: boolean;
	/** Whether the user has switched it either way */
	user_set: boolean;
};
