import { SvelteSet } from 'svelte/reactivity';
import { ApiError, messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { answerOrOutcome } from '../lost-answer.ts';
import { Records } from '../records.svelte.ts';
import { providerWord, type Calendar, type CalendarConnection } from './calendar.ts';
import { oauthProvider } from './oauth-provider.ts';
import * as calendarRequests from './requests.ts';

const ARRIVAL_MS = 4000;
const MESSAGE_MS = 3000;
const providers = ['google', 'microsoft', 'public_ical'] as const;
export type Provider = (typeof providers)[number];

const textOf = (failure: unknown) => messageOf(failure, 'Something went wrong.');

/** What Quillora plans around: the calendars of connected accounts, and public ones. */
export class CalendarConnections {
	readonly report = new StepReport(MESSAGE_MS);
	readonly connections: Latest<CalendarConnection[]>;
	readonly calendars: Record<Provider, Records<Calendar>>;
	/** Accounts that were connected without their calendars */
	readonly reconnectRequired = new SvelteSet<string>();
	/** What is being synced or disconnected */
	readonly busy = new SvelteSet<string>();
	/** A provider's page is being opened */
	connecting = $state(false);
	readonly #requests: typeof calendarRequests;
	readonly #leaveFor: (address: string) => void;

	constructor(leaveFor: (address: string) => void, requests = calendarRequests) {
		this.#requests = requests;
		this.#leaveFor = leaveFor;
		this.connections = new Latest(requests.fetchCalendarConnections);
		const listOf = (provider: Provider) => new Records(() => requests.fetchCalendars(provider));
		this.calendars = {
			google: listOf('google'),
			microsoft: listOf('microsoft'),
			public_ical: listOf('public_ical')
		};
	}

	connectionOf(provider: Provider) {
		return this.connections.data?.find((connection) => connection.provider === provider);
	}
	get isForbidden() {
		const { error } = this.connections;
		return error instanceof ApiError && error.status === 403;
	}
	/** Whether nothing at all is connected, as far as that is known */
	get isEmpty() {
		const feeds = this.calendars.public_ical.data;
		const hasFeeds = feeds ? feeds.length > 0 : !!this.connectionOf('public_ical');
		return !hasFeeds && !this.connectionOf('google') && !this.connectionOf('microsoft');
	}

	load = async () => {
		if (await this.connections.load())
			await Promise.all(
				providers
					.filter((name) => this.connectionOf(name))
					.map((name) => this.calendars[name].read())
			);
		else if (this.connections.error)
			console.error('Failed to load calendar connections:', this.connections.error);
	};

	/** Somebody comes back from the provider's page. */
	arrive(provider: string) {
		this.report.succeed(`${providerWord(provider)} Calendar connected successfully!`, ARRIVAL_MS);
	}

	connect = async (provider: Provider) => {
		if (this.connecting) return;
		this.connecting = true;
		this.report.clear();
		try {
			const address = await this.#requests.fetchConsentPage(provider);
			oauthProvider.remember(provider);
			this.#leaveFor(address);
		} catch (failure) {
			this.report.fail(`Could not start the connection: ${textOf(failure)}`);
			this.connecting = false;
		}
	};

	sync = (provider: Provider) =>
		this.#during(provider, async () => {
			const name = providerWord(provider);
			try {
				const calendars = await this.#requests.syncCalendars(provider);
				this.calendars[provider].take(calendars);
				this.reconnectRequired.delete(provider);
				this.report.succeed(`${name} calendars synced!`);
			} catch (failure) {
				if (!(failure instanceof ApiError)) {
					console.error('Failed to sync calendars:', failure);
					this.report.fail('Could not sync calendars. Check your connection and try again.');
				} else if (failure.message.toLowerCase().includes('missing calendar scope')) {
					this.reconnectRequired.add(provider);
					this.report.fail(`${name} needs reconnection with calendar permissions.`);
				} else this.report.fail(`Could not sync calendars: ${failure.message}`);
			}
		});

	/** Answers whether it is disconnected now. */
	disconnect = (provider: Provider) =>
		this.#during(provider, async () => {
			this.report.clear();
			try {
				await answerOrOutcome(this.#requests.disconnectCalendar(provider), async () => {
					const left = await this.#requests.fetchCalendarConnections();
					return !left.some((other) => other.provider === provider) || undefined;
				});
			} catch (failure) {
				this.report.fail(`Could not disconnect: ${textOf(failure)}`);
				return false;
			}
			const others = this.connections.data?.filter((other) => other.provider !== provider);
			this.connections.cancel(others);
			this.calendars[provider].take([]);
			this.reconnectRequired.delete(provider);
			this.report.succeed(`${providerWord(provider)} calendar disconnected.`, Infinity);
			return true;
		});

	reconnect = async (provider: Provider) => {
		if (await this.disconnect(provider)) await this.connect(provider);
	};

	select = async (provider: Provider, { id, is_selected }: Calendar) => {
		const selected = !is_selected;
		try {
			await this.calendars[provider].change(id, { is_selected: selected }, () =>
				this.#requests.setCalendarSelected(id, selected)
			);
		} catch (failure) {
			console.error('Failed to toggle calendar:', failure);
			this.report.fail('Could not change which calendars Quillora reads. Try again.');
		}
	};

	/** Answers the calendar, which somebody may have had already. Says what fails, and throws it. */
	async subscribe(url: string): Promise<Calendar> {
		this.report.clear();
		try {
			const calendar = await this.#requests.subscribePublicCalendar(url);
			const list = this.calendars.public_ical;
			const others = list.shown.filter(({ id }) => id !== calendar.id);
			if (others.length < list.shown.length) list.apply([calendar.id], calendar);
			else list.take([...others, calendar]);
			this.report.succeed('Public calendar added!');
			// The others may not have been read yet
			void this.load();
			return calendar;
		} catch (failure) {
			const message = `Could not add that public calendar: ${textOf(failure)}`;
			this.report.fail(message);
			throw new Error(message, { cause: failure });
		}
	}

	async unsubscribe({ id }: Calendar) {
		const list = this.calendars.public_ical;
		try {
			await list.drop(id, () => this.#requests.removePublicCalendar(id));
		} catch (failure) {
			throw new Error(`Could not remove that public calendar: ${textOf(failure)}`, {
				cause: failure
			});
		}
		this.report.succeed('Public calendar removed.');
		if (!list.shown.length) void this.load();
	}

	async #during<Outcome>(provider: Provider, work: () => Promise<Outcome>) {
		if (this.busy.has(provider)) return;
		this.busy.add(provider);
		try {
			return await work();
		} finally {
			this.busy.delete(provider);
		}
	}
}
