type AboutNotification = {
	notification_id?: number | string;
	tag: string;
	/** Every window hears of it, one acts on it: in the others this is set, and they do nothing */
	elsewhere?: true;
};

/** What the service worker tells the open pages. */
export type WorkerMessage =
	| { type: 'SW_UPDATED'; version: string }
	| { type: 'CAPTURE_QUEUED'; count: number }
	| { type: 'SYNC_COMPLETE'; synced: number; failed: number }
	| (AboutNotification & {
			type: 'NOTIFICATION_CLICKED';
			url: string;
			/** Name of the clicked button, or null for the notification itself */
			action: string | null;
	  })
	| (AboutNotification & { type: 'NOTIFICATION_DISMISSED'; url?: string });

/** What a page tells the worker: the network is there, and this token may send captures. */
export type PageMessage = { type: 'ONLINE'; token?: string | null };
