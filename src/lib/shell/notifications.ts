export type AppNotification = {
	id: number;
	read?: boolean;
	text: string;
	/** When it happened, as it is shown */
	time: string;
	imageSrc?: string;
	related_entity_type?: string;
	related_entity_id?: number | string;
};
