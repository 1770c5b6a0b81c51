import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	AgentAction,
	AgentConnection
} from '../../src/routes/(settings)/settings/apps/connection.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { Tickets } from '../accounts/tickets.ts';
import { bodyOf, ownRow } from '../request.ts';
import { onNewPerson, Table, type Person } from '../world.ts';

type ConnectionRow = Required<AgentConnection> & { user_id: number };

const table = new Table<ConnectionRow>('agent_connections');

export const connectionOf = (person: Person, id: unknown) => ownRow(table, id, person, 'app');

export function noteAction({ connection_id }: { connection_id: number }) {
	const connection = table.get(connection_id);
	if (!connection) return;
	connection.total_actions++;
	connection.last_action_at = new Date().toISOString();
}

const own = (action: string, description: string): AgentAction => ({
	action,
	description,
	consent_required: false
});
const shared = (action: string, description: string): AgentAction => ({
	action,
	description,
	consent_required: true
});
const availableActions = [
	own('create_task', 'Create tasks'),
	own('complete_task', 'Tick off tasks'),
	shared('add_project_member', 'Give somebody access to a project'),
	own('capture_thought', 'Write down thoughts'),
	own('add_contact', 'Add contacts'),
	own('write_document', 'Write documents'),
	shared('share_meeting', 'Share a meeting with somebody'),
	own('plan_day', 'Plan the day'),
	own('read_calendar', 'Read the calendar')
];

const ago = (hours: number) => new Date(Date.now() - hours * 3600_000).toISOString();

const CODE_AGENT = 'Claude Code';

onNewPerson(({ id: user_id }) => {
	const samples: Omit<ConnectionRow, 'id' | 'user_id'>[] = [
		{
			agent_name: CODE_AGENT,
			agent_type: 'mcp_client',
			status: 'active',
			total_actions: 128,
			last_action_at: ago(0.4),
			created_at: ago(24 * 40),
			allowed_actions: ['create_task', 'complete_task', 'capture_thought']
		},
		{
			agent_name: 'Inbox sorter',
			agent_type: 'agent',
			status: 'paused',
			total_actions: 1,
			last_action_at: ago(24 * 3),
			created_at: ago(24 * 5),
			// The first is no longer on offer
			allowed_actions: ['read_mail', 'add_contact']
		},
		{
			agent_name: 'Old phone widget',
			agent_type: 'oauth_app',
			status: 'revoked',
			total_actions: 16,
			last_action_at: ago(24 * 90),
			created_at: ago(24 * 200),
			allowed_actions: []
		},
		{
			agent_name: 'Backup script',
			agent_type: 'api_key',
			status: 'active',
			total_actions: 0,
			last_action_at: null,
			created_at: ago(2),
			allowed_actions: []
		}
	];
	for (const sample of samples) table.add({ user_id, ...sample });
});

/** The one whose waiting actions a new person finds. */
export function agentOf({ id }: Person): { connection_id: number; agent_name: string } {
	const [agent] = table.list((row) => row.user_id === id && row.agent_name === CODE_AGENT);
	return { connection_id: agent!.id, agent_name: CODE_AGENT };
}

const record = ({ user_id: _owner, ...connection }: ConnectionRow): AgentConnection => connection;

const SETUP_SECONDS = 30 * 60;
const setups = new Tickets<{ user: number; id: string }>('agent setup');

export const connections = new Hono<Signed>();

connections.get('/api/v1/connections', signedIn, (c) => {
	const { id } = c.get('person');
	return c.json({ connections: table.list((row) => row.user_id === id).map(record) });
});

connections.get('/api/v1/connections/available-actions', signedIn, (c) => c.json(availableActions));

connections.get('/api/v1/connections/mcp-setup', signedIn, (c) => {
	const { origin } = new URL(c.req.url);
	const token = setups.issue({ user: c.get('person').id, id: randomUUID() }, SETUP_SECONDS);
	const headers = { Authorization: `Bearer ${token}` };
	return c.json({
		config: { mcpServers: { quillora: { type: 'http', url: `${origin}/mcp`, headers } } }
	});
});

connections.patch('/api/v1/connections/:id', signedIn, async (c) => {
	const connection = connectionOf(c.get('person'), c.req.param('id'));
	const { allowed_actions } = await bodyOf(c, v.object({ allowed_actions: v.array(v.string()) }));
	connection.allowed_actions = allowed_actions;
	return c.json(record(connection));
});

connections.delete('/api/v1/connections/:id', signedIn, (c) => {
	connectionOf(c.get('person'), c.req.param('id')).status = 'revoked';
	return c.body(null, 204);
});
