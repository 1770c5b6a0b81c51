/** An account, or the public calendars as a whole, that calendars are read from. */
export type CalendarConnection = { provider: string; account_email?: string | null };

export type Calendar = {
	id: number;
	/** The provider's own id */
	calendar_id: string;
	summary?: string | null;
	/** Whether Quillora reads it */
	is_selected: boolean;
	is_primary: boolean;
};

export type AccountProvider = 'google' | 'microsoft';

export const providerWord = (provider: string) => (provider === 'google' ? 'Google' : 'Microsoft');

export const calendarName = ({ summary, calendar_id }: Calendar) => summary || calendar_id;
