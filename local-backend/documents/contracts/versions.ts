import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	ContractVersion,
	ContractVersionDiff
} from '../../../src/lib/documents/contract-editor.ts';
import { signedIn, type Signed } from '../../accounts/sessions.ts';
import { bodyOf, refuse } from '../../request.ts';
import { Table } from '../../store.ts';
import { contractFor, type ContractRow } from './contract.ts';
import { diffOf } from './diff.ts';

type VersionRow = ContractVersion & { id: number; contract_id: number; markdown: string };
const table = new Table<VersionRow>('contract_versions');

const add = (contract: ContractRow, commit_message: string, created_at: string) =>
	table.add({
		contract_id: contract.id,
		version_number:
			(table.list((row) => row.contract_id === contract.id).at(-1)?.version_number ?? 0) + 1,
		markdown: contract.content_markdown,
		commit_message,
		created_at
	});

/** The newest last. What a contract began with is its first. */
export function versionsOf(contract: ContractRow): VersionRow[] {
	const known = table.list(({ contract_id }) => contract_id === contract.id);
	if (known.length || !contract.content_markdown.trim()) return known;
	return [add(contract, 'First version', contract.created_at)];
}

export const currentVersion = (contract: ContractRow) =>
	versionsOf(contract).at(-1)?.version_number ?? 0;

/** The only way in which a contract's text changes. Answers the number of the new version. */
export function writeVersion(contract: ContractRow, markdown: string, message: string): number {
	versionsOf(contract);
	contract.content_markdown = markdown;
	return add(contract, message, new Date().toISOString()).version_number;
}

export function dropVersions(contract: ContractRow) {
	for (const { id } of versionsOf(contract)) table.remove(id);
}

function versionOf(contract: ContractRow, number: unknown): VersionRow {
	const found = versionsOf(contract).find((row) => row.version_number === Number(number));
	return found ?? refuse(404, 'No such version');
}

export const versions = new Hono<Signed>();
const address = '/api/v1/contracts/:id{\\d+}';

versions.get(`${address}/versions`, signedIn, (c) => {
	const found = versionsOf(contractFor(c.get('person'), c.req.param('id')));
	const record = ({ version_number, commit_message, created_at }: VersionRow): ContractVersion => ({
		version_number,
		commit_message,
		created_at
	});
	return c.json(found.map(record).reverse());
});

const AUTO_SAVE = 'Auto-save';
const message = (otherwise: string) => v.optional(v.string(), otherwise);

versions.post(`${address}/versions`, signedIn, async (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const { markdown_content, commit_message } = await bodyOf(
		c,
		v.object({ markdown_content: v.string(), commit_message: message('Manual save') })
	);
	const isNews = commit_message !== AUTO_SAVE || markdown_content !== contract.content_markdown;
	const version_number = isNews
		? writeVersion(contract, markdown_content, commit_message)
		: currentVersion(contract);
	return c.json({ version_number });
});

versions.post(`${address}/versions/:number/restore`, signedIn, async (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const { version_number: number, markdown } = versionOf(contract, c.req.param('number'));
	const { commit_message } = await bodyOf(
		c,
		v.object({ commit_message: message(`Restored version ${number}`) })
	);
	return c.json({ version_number: writeVersion(contract, markdown, commit_message) });
});

versions.get(`${address}/diff`, signedIn, (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const [a, b] = [
		versionOf(contract, c.req.query('version_a')),
		versionOf(contract, c.req.query('version_b'))
	];
	const { additions, deletions, diff_text } = diffOf(a.markdown, b.markdown);
	return c.json({
		version_a: a.version_number,
		version_b: b.version_number,
		additions,
		deletions,
		diff_text
	} satisfies ContractVersionDiff);
});
