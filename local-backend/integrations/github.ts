/*
 * Answers the GitHub calls of the settings from two tables, one for connections and one for
 * granted repositories, whose rows belong to a person by user_id. Install and authorize each open
 * a consent round and answer the address of its page. What comes back is redeemed with
 * takeConsent, by callback or by link, and both end in grant, which brings the person's rows in
 * line with a list of names. Listing, picking and syncing then work on the rows that grant left
 * behind.
 */
import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import type {
	GitHubConnection,
	GitHubInstallResult,
	GitHubRepository
} from '../../src/routes/(settings)/settings/github/github.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, ownRow, refuse } from '../request.ts';
import { organisationIds, people, Table, type Person } from '../world.ts';
import { askConsent, takeConsent } from './consent.ts';

type ConnectionRow = GitHubConnection & { user_id: number };
type RepositoryRow = GitHubRepository & {
	user_id: number;
	/** Until when its commits are stored */
	read_until: string | null;
};

const connections = new Table<ConnectionRow>('github_connections');
const repositories = new Table<RepositoryRow>('github_repositories');

const ACCOUNT = 'northwind-studio';
/**
 * Every second name is private, counted from 0: "menu-printer" and "recipes-of-the-house" are, the
 * other three are not.
 */
const samples = [
	'coffee-shop-website',
	'menu-printer',
	'market-stand-planner',
	'recipes-of-the-house',
	'a-long-name-for-the-archive-of-all-newsletters-since-the-first-shop'
].map((name, i) => ({ full_name: `${ACCOUNT}/${name}`, is_private: i % 2 === 1 }));

const connectionOf = ({ id }: Person) => connections.list((row) => row.user_id === id)[0];
const repositoriesOf = ({ id }: Person) => repositories.list((row) => row.user_id === id);
/**
 * Takes out the two columns that are for the backend alone, so every answer with repositories has
 * to pass through here.
 */
const repositoryRecord = ({
	user_id: _owner,
	read_until: _read,
	...repository
}: RepositoryRow): GitHubRepository => repository;

/** Gives somebody these repositories; what they had picked among them stays picked. */
function grant(person: Person, names: string[]): GitHubInstallResult {
	// A second grant finds the connection and adds none. An empty list of names still leaves a
	// connection, only without repositories.
	if (!connectionOf(person)) connections.add({ user_id: person.id, account_login: ACCOUNT });
	const known = repositoriesOf(person);
	for (const { id, full_name } of known) if (!names.includes(full_name)) repositories.remove(id);
	// With A and B known and B and C named, A was removed above, B keeps its row with is_selected
	// and read_until, and C is added unpicked. A name that is not among the samples adds nothing.
	for (const sample of samples)
		if (names.includes(sample.full_name) && !known.some((r) => r.full_name === sample.full_name))
			repositories.add({ user_id: person.id, is_selected: false, read_until: null, ...sample });
	return { repositories: repositoriesOf(person).map(repositoryRecord) };
}

/** The App is installed once for everybody in an organisation. */
function installedBy(person: Person): Person | undefined {
	// One shared organisation is enough. When several people match, the first in the order of the
	// connections is taken.
	const mine = organisationIds(person);
	return connections
		.list()
		.map(({ user_id }) => people.get(user_id))
		.find((other) => other && organisationIds(other).some((id) => mine.includes(id)));
}

const back = (c: Context) => `${new URL(c.req.url).origin}/settings/github/callback`;

export const github = new Hono<Signed>();

github.get('/api/v1/github/install', signedIn, (c) => {
	// With nothing granted so far, every box starts ticked and setup_action is "install". Later
	// only the granted ones are ticked and it is "update".
	const granted = repositoriesOf(c.get('person')).map(({ full_name }) => full_name);
	const install_url = askConsent(c, {
		purpose: 'github installation',
		back: back(c),
		question: {
			title: 'Install Quillora on GitHub',
			text: `Which repositories of ${ACCOUNT} may Quillora read?`,
			boxes: samples.map(({ full_name }) => ({
				value: full_name,
				label: full_name,
				ticked: !granted.length || granted.includes(full_name)
			}))
		},
		extra: { installation_id: '4711', setup_action: granted.length ? 'update' : 'install' }
	});
	return c.json({ install_url });
});

github.get('/api/v1/github/authorize', signedIn, (c) => {
	const authorize_url = askConsent(c, {
		purpose: 'github account',
		back: back(c),
		question: {
			title: 'Authorize Quillora on GitHub',
			text: 'Quillora wants to know which of its installations you belong to.',
			boxes: []
		}
	});
	return c.json({ authorize_url });
});

github.get('/api/v1/github/callback', signedIn, (c) => {
	const person = c.get('person');
	// takeConsent runs before grant, so a refused code leaves both tables as they were.
	return c.json(grant(person, takeConsent(person, 'github installation', c.req.query())));
});

const text = v.optional(v.string());

github.post('/api/v1/github/link', signedIn, async (c) => {
	const person = c.get('person');
	// The purpose differs from that of an installation, so a code from the install page is refused
	// here. The code is used up even if the search for an installation then ends in 404.
	takeConsent(person, 'github account', await bodyOf(c, v.object({ code: text, state: text })));
	const owner =
		installedBy(person) ?? refuse(404, 'Nobody in your organisation has installed the App yet.');
	// The person gets rows of their own, copied from what the owner has now. Later changes of the
	// owner reach them only through another link.
	return c.json(
		grant(
			person,
			repositoriesOf(owner).map(({ full_name }) => full_name)
		)
	);
});

github.get('/api/v1/github/connections', signedIn, (c) => {
	const { id } = c.get('person');
	const own = connections.list((row) => row.user_id === id);
	return c.json({ connections: own.map(({ user_id: _owner, ...connection }) => connection) });
});

github.delete('/api/v1/github/connections/:id', signedIn, (c) => {
	const person = c.get('person');
	const connection = ownRow(connections, c.req.param('id'), person, 'connection');
	// Repositories that stayed behind would still be listed, and would count as granted on the
	// next install page.
	for (const { id } of repositoriesOf(person)) repositories.remove(id);
	connections.remove(connection.id);
	return c.body(null, 204);
});

github.get('/api/v1/github/repositories', signedIn, (c) =>
	c.json({ repositories: repositoriesOf(c.get('person')).map(repositoryRecord) })
);

github.patch('/api/v1/github/repositories/:id', signedIn, async (c) => {
	const repository = ownRow(repositories, c.req.param('id'), c.get('person'), 'repository');
	repository.is_selected = (await bodyOf(c, v.object({ is_selected: v.boolean() }))).is_selected;
	return c.json(repositoryRecord(repository));
});

const DAY_MS = 24 * 3600_000;
const COMMITS_A_DAY = 2;

github.post('/api/v1/github/sync', signedIn, (c) => {
	// Missing, zero or no number at all means 7 days.
	const wanted = Number(c.req.query('days')) || 7;
	const selected = repositoriesOf(c.get('person')).filter(({ is_selected }) => is_selected);
	let commits_stored = 0;
	for (const repository of selected) {
		// A repository that was never synced counts from 1970, so the wanted days set the limit.
		const known = repository.read_until ? Date.parse(repository.read_until) : 0;
		// Asked for 7 days and last read three and a half days ago, this gives 3 days and so 6
		// commits. Within the first 24 hours it gives 0, and read_until then stays, so that short
		// gaps can add up to a whole day.
		const days = Math.min(wanted, Math.floor((Date.now() - known) / DAY_MS));
		commits_stored += days * COMMITS_A_DAY;
		if (days > 0) repository.read_until = new Date().toISOString();
	}
	// The count takes in every picked repository, also those with nothing new.
	return c.json({ commits_stored, repositories_synced: selected.length });
});
