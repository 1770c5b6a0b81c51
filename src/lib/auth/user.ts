/** The signed-in person as the backend sends it; fields that the client doesn't know pass through. */
export type User = {
	id: number;
	username: string;
	email?: string;
	first_name?: string;
	last_name?: string;
	timezone?: string;
	is_superuser?: boolean;
	onboarding_completed?: boolean;
	has_captured_before?: boolean;
	flow_tutorial_completed?: boolean;
	preferred_checkin_time?: string;
	primary_organization_id?: number;
	organizations?: { id: number; name?: string }[];
	organization_id?: number;
};
