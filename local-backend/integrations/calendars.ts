/*
 * Connects a person's calendars, either from a provider after a consent page or from a public feed
 * address. Connecting goes from authorize, which gives the address of the consent page, to
 * callback, which takes the answer, replaces any earlier connection and fills in the calendars.
 * The calendars themselves come from a fixed list here, and no provider is contacted. Connections
 * and calendars are separate tables, tied together by person and provider name.
 */
import { Hono, type Context } from 'hono';
import { tryDecode } from 'hono/utils/url';
import * as v from 'valibot';
import type {
	Calendar,
	CalendarConnection
} from '../../src/routes/(settings)/settings/calendar/calendar.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled, ownRow, refuse } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { askConsent, takeConsent } from './consent.ts';

type ConnectionRow = CalendarConnection & {
	id: number;
	user_id: number;
	/** Whether the calendars may be read, which can be withheld while connecting */
	may_read: boolean;
};
type CalendarRow = Calendar & { id: number; user_id: number; provider: string };

const connections = new Table<ConnectionRow>('calendar_connections');
const calendars = new Table<CalendarRow>('calendars');

/**
 * Feeds are kept in the calendars table under this name. They have no connection row and no entry
 * among the providers, so providerOf refuses the name.
 */
const PUBLIC = 'public_ical';
const providers: Record<string, { name: string; calendars: string[] }> = {
	google: { name: 'Google', calendars: ['Holidays', 'Market days'] },
	microsoft: { name: 'Microsoft', calendars: ['Rota of the coffee shop'] }
};
/**
 * Gives the details of a provider or ends the request, so a route can call it just for the check.
 */
const providerOf = (name: string) => providers[name] ?? refuse(404, 'No such calendar provider');

/**
 * There is at most one for each person and provider, because the callback disconnects before it
 * adds.
 */
const connectionOf = ({ id }: Person, provider: string) =>
	connections.list((row) => row.user_id === id && row.provider === provider)[0];
const calendarsOf = ({ id }: Person, provider: string) =>
	calendars.list((row) => row.user_id === id && row.provider === provider);
/**
 * Drops the owner and the provider but keeps the id, which the app needs to change or remove a
 * calendar.
 */
const record = ({ user_id: _owner, provider: _provider, ...calendar }: CalendarRow): Calendar =>
	calendar;

/** Reads what the account has, as far as that was allowed. */
function fetchCalendars(person: Person, provider: string) {
	// The connection must exist: the callback has just added it, and sync has looked it up.
	const { account_email, may_read } = connectionOf(person, provider)!;
	// Calendars that are already there are left alone, so another sync neither doubles them nor
	// resets which are selected.
	if (!may_read || calendarsOf(person, provider).length) return;
	const names = [account_email!, ...providerOf(provider).calendars];
	// The account's own calendar comes first and is the only one that starts out selected and
	// primary, with the account address as its id. The others get made-up ids: “Market days”
	// becomes “market-days@google”.
	for (const [i, summary] of names.entries())
		calendars.add({
			user_id: person.id,
			provider,
			calendar_id: i ? `${summary.toLowerCase().replaceAll(' ', '-')}@${provider}` : summary,
			summary,
			is_selected: i === 0,
			is_primary: i === 0
		});
}

/**
 * Works without a connection too. With the name for public feeds it removes all of the person's
 * feeds, which is how that entry in the list of connections can be deleted.
 */
function disconnect(person: Person, provider: string) {
	for (const { id } of calendarsOf(person, provider)) calendars.remove(id);
	const connection = connectionOf(person, provider);
	if (connection) connections.remove(connection.id);
}

/** Only the app's own page may be sent the code. */
function backTo(c: Context): string {
	// The whole address must match, with the origin taken from the request itself.
	const back = `${new URL(c.req.url).origin}/settings/calendar/callback`;
	return c.req.query('redirect_uri') === back
		? back
		: refuse(400, 'This address may not receive an authorization');
}

export const calendarRoutes = new Hono<Signed>();

calendarRoutes.get('/api/v1/calendar/connections', signedIn, (c) => {
	const person = c.get('person');
	const own: CalendarConnection[] = connections
		.list(({ user_id }) => user_id === person.id)
		.map(({ provider, account_email }) => ({ provider, account_email }));
	// All feeds together appear as one connection, as long as there is at least one.
	if (calendarsOf(person, PUBLIC).length) own.push({ provider: PUBLIC, account_email: null });
	return c.json({ connections: own });
});

calendarRoutes.get('/api/v1/calendar/calendars', signedIn, (c) =>
	c.json({
		calendars: calendarsOf(c.get('person'), c.req.query('provider') ?? '').map(record)
	})
);

calendarRoutes.patch('/api/v1/calendar/calendars/:id', signedIn, async (c) => {
	const calendar = ownRow(calendars, c.req.param('id'), c.get('person'), 'calendar');
	calendar.is_selected = (await bodyOf(c, v.object({ is_selected: v.boolean() }))).is_selected;
	return c.json(record(calendar));
});

calendarRoutes.delete('/api/v1/calendar/connections/provider/:provider', signedIn, (c) => {
	disconnect(c.get('person'), c.req.param('provider'));
	return c.body(null, 204);
});

/** The address alone gives the name: nothing is fetched from it. */
function feedName({ hostname, pathname }: URL): string {
	// “team%20plan.ics” gives “team plan”. A path that ends in a slash has no file name, so the
	// host name is used.
	const file = tryDecode(pathname.split('/').pop()!, decodeURIComponent).replace(/\.ics$/i, '');
	return file || hostname;
}

calendarRoutes.post('/api/v1/calendar/public/subscribe', signedIn, async (c) => {
	const person = c.get('person');
	const sent = await bodyOf(c, v.object({ url: filled('Enter the address of a calendar') }));
	// Gives null for something that isn't an address, where the constructor would throw.
	const url = URL.parse(sent.url);
	if (!url || !['http:', 'https:', 'webcal:'].includes(url.protocol))
		return refuse(422, 'A calendar’s address begins with https:// or webcal://.');
	// Compared in the form the parser writes, so small differences in typing, such as a missing
	// slash after the host, don't add an http or https feed twice.
	const known = calendarsOf(person, PUBLIC).find(({ calendar_id }) => calendar_id === url.href);
	const calendar =
		known ??
		calendars.add({
			user_id: person.id,
			provider: PUBLIC,
			calendar_id: url.href,
			summary: feedName(url),
			is_selected: true,
			is_primary: false
		});
	// A feed that was already there comes back unchanged, with 200 in place of 201.
	return c.json(record(calendar), known ? 200 : 201);
});

calendarRoutes.delete('/api/v1/calendar/public/:id', signedIn, (c) => {
	const calendar = ownRow(calendars, c.req.param('id'), c.get('person'), 'calendar');
	// A provider's calendars can't be removed one by one here; they go with their connection.
	if (calendar.provider !== PUBLIC) return refuse(404, 'No such calendar');
	calendars.remove(calendar.id);
	return c.body(null, 204);
});

calendarRoutes.get('/api/v1/calendar/:provider/authorize', signedIn, (c) => {
	const purpose = c.req.param('provider');
	const { name } = providerOf(purpose);
	// The provider name is the purpose of the consent, and the callback has to ask for it under
	// the same name.
	const auth_url = askConsent(c, {
		purpose,
		back: backTo(c),
		question: {
			title: `Sign in with ${name}`,
			text: `Quillora wants to see the calendars of ${c.get('person').email}.`,
			boxes: [{ value: 'calendars', label: 'See my calendars and events', ticked: true }]
		}
	});
	return c.json({ auth_url });
});

calendarRoutes.get('/api/v1/calendar/:provider/callback', signedIn, (c) => {
	const person = c.get('person');
	const provider = c.req.param('provider');
	providerOf(provider);
	// Called only for its refusal: the address has to be the app's own here as well.
	backTo(c);
	// Taken before anything is removed, so if this fails, an earlier connection is still there.
	// With the box unticked the connection is made all the same, but without calendars.
	const may_read = takeConsent(person, provider, c.req.query()).includes('calendars');
	// Connecting again starts afresh, and the earlier choice of calendars is lost.
	disconnect(person, provider);
	connections.add({
		user_id: person.id,
		provider,
		account_email: person.email || person.username,
		may_read
	});
	fetchCalendars(person, provider);
	return c.json({ connected: true });
});

calendarRoutes.post('/api/v1/calendar/:provider/sync', signedIn, (c) => {
	const person = c.get('person');
	const provider = c.req.param('provider');
	const connection = connectionOf(person, provider) ?? refuse(404, 'This calendar isn’t connected');
	// Connected but not allowed to read is a case of its own, since fetchCalendars would quietly
	// do nothing.
	if (!connection.may_read) return refuse(403, 'Missing calendar scope');
	fetchCalendars(person, provider);
	return c.json({ calendars: calendarsOf(person, provider).map(record) });
});
