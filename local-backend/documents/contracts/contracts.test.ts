// @vitest-environment node
import { extractText } from 'unpdf';
import { expect, test } from 'vitest';
import { backend } from '../../app.ts';
import { ask, freshPerson, signIn } from '../../test-person.ts';
import { samplePassword } from '../../world.ts';
import { makePdf } from './pdf.ts';

/**
 * Only the way to send requests is needed, so a teammate can be put together from a token alone.
 */
type Asker = Pick<Awaited<ReturnType<typeof freshPerson>>, 'ask'>;

/**
 * Returns the address of the new contract, to which the tests append "/chat", "/versions" and the
 * like.
 */
async function made(person: Asker, content_markdown: string, more = {}) {
	const contract = { title: 'Menus', content_markdown, ...more };
	const { body } = await person.ask('POST', '/api/v1/contracts', contract);
	return `/api/v1/contracts/${body.id}`;
}

/**
 * The meeting has to be among those that this person sees. With an unknown name, find returns
 * undefined and reading its id throws.
 */
async function meetingOf(person: Asker, name: string): Promise<number> {
	const { body } = await person.ask('GET', '/api/v1/meetings');
	return body.find((meeting: { name: string }) => meeting.name === name).id;
}

test('whoever sees a meeting edits its contracts; only their owner archives and deletes them', async () => {
	const owner = await freshPerson();
	const stranger = await freshPerson();
	const { token } = await signIn(owner.colleagues[0]!.username, samplePassword);
	const teammate: Asker = { ask: (method, path, body) => ask(method, path, body, token) };
	const meeting_id = await meetingOf(owner, 'Website relaunch kickoff');
	const contract = await made(owner, 'Text', { meeting_id });
	const version = { markdown_content: 'New', commit_message: 'x' };
	// Each row lists the statuses for the owner, the teammate and the stranger, in this order. A
	// shorter list belongs to the last of them, so [403] is for the stranger alone. The last row
	// has the stranger draft from a meeting that isn't theirs, which is answered with 404 as if
	// there were none.
	const rights: [string, string, unknown, number[]][] = [
		['GET', contract, undefined, [200, 200, 403]],
		['GET', `${contract}/editor`, undefined, [200, 200, 403]],
		['GET', `${contract}/pdf`, undefined, [403]],
		['POST', `${contract}/versions`, version, [200, 200, 403]],
		['PUT', contract, { status: 'active' }, [200, 200, 403]],
		['PUT', contract, { is_archived: true }, [200, 403, 403]],
		['DELETE', contract, undefined, [204, 403, 403]],
		['GET', '/api/v1/contracts/999999', undefined, [404, 404, 404]],
		['POST', '/api/v1/contracts', { title: 'x', meeting_id }, [404]]
	];
	// The rows run one after the other, since they all act on the same contract and some of them
	// change it. Within a row, everybody asks at the same time.
	for (const [method, path, body, expected] of rights) {
		// The last ones, since strangers alone are asked for some
		const people = [owner, teammate, stranger].slice(-expected.length);
		const answers = await Promise.all(people.map((person) => person.ask(method, path, body)));
		// Method and path are compared along with the statuses, so that a failure tells which row
		// it comes from.
		expect([method, path, answers.map(({ status }) => status)]).toEqual([method, path, expected]);
	}

	// After the plain DELETE in the table above, this one with "permanent=true" has to leave
	// nothing to be found, not even for the owner.
	await owner.ask('DELETE', `${contract}?permanent=true`);
	expect((await owner.ask('GET', contract)).status).toBe(404);
});

test('a proposal enters the newest text, once, and only when it is approved', async () => {
	const person = await freshPerson();
	const contract = await made(person, 'Within 30 days.');
	const say = (message: string) => person.ask('POST', `${contract}/chat`, { message });
	const textOf = async () => (await person.ask('GET', contract)).body.content_markdown;

	const { body: proposal } = await say('replace 30 days with 14 days');
	expect(proposal).toMatchObject({ staged_for_commit: true });
	// Staging alone leaves the contract as it was.
	expect(await textOf()).toBe('Within 30 days.');
	// This text is saved while the proposal is still waiting. It becomes version 2, and sending
	// the same text again adds no version 3.
	const typed = { markdown_content: 'Within 30 days.\n\nBy car.', commit_message: 'Auto-save' };
	expect((await person.ask('POST', `${contract}/versions`, typed)).body.version_number).toBe(2);
	expect((await person.ask('POST', `${contract}/versions`, typed)).body.version_number).toBe(2);
	const approve = `${contract}/chat/${proposal.message_id}/approve`;
	// The approved change lands in the text typed meanwhile, so "By car." survives. The second
	// approval gets the same body with version 3, which shows that it wrote nothing.
	const approved = { updated_markdown: 'Within 14 days.\n\nBy car.', version: 3 };
	expect((await person.ask('POST', approve, {})).body).toEqual(approved);
	expect((await person.ask('POST', approve, {})).body).toEqual(approved);

	const { body: second } = await say('delete by car');
	await person.ask('POST', `${contract}/chat/${second.message_id}/reject`, {});
	// Once rejected, a proposal can't be approved any more.
	const refused = await person.ask('POST', `${contract}/chat/${second.message_id}/approve`, {});
	expect(refused.status).toBe(409);
	await say('What is missing?');
	expect(await textOf()).toBe(approved.updated_markdown);

	// Going back to version 1 is itself a new version, the fourth, so the history only grows.
	await person.ask('POST', `${contract}/versions/1/restore`, {});
	expect(await textOf()).toBe('Within 30 days.');
	const { body: versions } = await person.ask('GET', `${contract}/versions`);
	expect(versions.map((v: { version_number: number }) => v.version_number)).toEqual([4, 3, 2, 1]);
	const { body: diff } = await person.ask('GET', `${contract}/diff?version_a=1&version_b=3`);
	// From version 1 to 3 one line was replaced, which counts once on either side, and "By car."
	// was added: two additions and one deletion. The blank line between them doesn't count.
	expect(diff).toMatchObject({ version_a: 1, version_b: 3, additions: 2, deletions: 1 });
});

test('a meeting becomes a contract when something was agreed in it, or when somebody insists', async () => {
	const person = await freshPerson();
	const draftOf = async (name: string, force = false) => {
		const address = `/api/v1/contracts/from-meeting/${await meetingOf(person, name)}/editor`;
		return person.ask('POST', address, { contract_type: 'sales', force });
	};
	const verdictOf = async (name: string) => {
		const id = await meetingOf(person, name);
		return (await person.ask('GET', `/api/v1/meetings/${id}/contract/readiness`)).body.verdict;
	};
	// The verdict comes from what was said in the meeting: one has enough for a contract and the
	// other only little. Neither of these two verdicts is the one that gets a draft refused below.
	expect(await verdictOf('First talk about the website')).toBe('ready');
	expect(await verdictOf('Recorded call')).toBe('thin');
	expect((await draftOf('First talk about the website')).body.current_markdown).toContain(
		'twelve thousand'
	);
	const { status, body } = await draftOf('Draft review');
	expect([status, body.detail.error]).toEqual([409, 'no_agreement_in_meeting']);
	// The refusal carries the readiness with it, so whoever asked learns the reason without a
	// second request.
	expect(body.detail.readiness.verdict).toBe('not_an_agreement');
	const { body: forced } = await draftOf('Draft review', true);
	// With the g flag, match returns one entry for each gap. A draft that was forced out of a
	// meeting without an agreement consists largely of gaps.
	expect(forced.current_markdown.match(/\[NEEDS: /g).length).toBeGreaterThan(5);
});

test('gaps keep a contract from its PDF, until they are filled or somebody insists', async () => {
	const person = await freshPerson();
	const contract = await made(person, 'For [NEEDS: client_name].');
	const exported = (force: boolean) =>
		person.ask('POST', `${contract}/export-pdf-editor`, { force });
	const { status, body } = await exported(false);
	expect([status, body.detail.readiness.is_ready]).toEqual([422, false]);
	// The answer is the address of the PDF and not the file itself.
	expect((await exported(true)).body.pdf_url).toBe(`${contract}/pdf`);
	// The value and the answer travel in one proposal, so a single approval puts both into the
	// contract.
	const { body: filled } = await person.ask('POST', `${contract}/fill-and-export`, {
		needs: { client_name: 'Acme' },
		questions: { 'Who owns the results?': 'Maja does.' }
	});
	const { body: approved } = await person.ask(
		'POST',
		`${contract}/chat/${filled.message_id}/approve`,
		{}
	);
	// The question is one of those known for a term, so the section gets the title of that term,
	// "Ownership", instead of the question. With no signatures in the text, it goes to the very
	// end.
	expect(approved.updated_markdown).toBe('For Acme.\n\n## Ownership\n\nMaja does.');
	// The contract still has no place to sign, but that is only a warning and doesn't hold the
	// export back.
	expect((await exported(false)).status).toBe(200);
});

test('a PDF says all that the text says, and is refused when it can’t', async () => {
	// Packs many forms of markdown into one text: an escaped number, an entity, both kinds of line
	// break, nested items, a table, a quote, a code block with an info string, raw HTML and a link
	// definition that nothing refers to. The last ones are easily dropped in rendering, yet their
	// words have to show up.
	const markdown =
		'# A & B\n\n1\\. April &amp; *May*  \n`x < y` <br />→ ☐\n\n- [x] done\n  - inner\n\n| a | b |\n| - | - |\n| c | ~~d~~ |\n\n> said\n\n```js title=x\ncode\n```\n\n[link](https://quillora.test) <u>raw</u>\n\n[Client]: Acme';
	const { text } = await extractText(await makePdf('Title', markdown), { mergePages: true });
	// Where the lines break in the PDF doesn't matter here, so any run of white space counts as
	// one space.
	const words = text.replaceAll(/\s+/g, ' ');
	// The arrow and the empty box are expected in plain signs, as "->" and "[ ]".
	const parts = ['A & B', '1. April & May', 'x < y', '-> [ ]', '[x] done', 'inner', 'a b', 'c d'];
	for (const part of [...parts, 'said', 'js title=x code', 'link <u>raw</u>', '[Client]: Acme'])
		expect(words).toContain(part);
	// A sign that can't be written refuses the whole PDF with 422, so no contract comes out with a
	// letter silently missing.
	await expect(makePdf('Title', 'Signed by 見')).rejects.toMatchObject({ status: 422 });
});

test('an uploaded file becomes a contract, unless nothing can be read from it', async () => {
	const person = await freshPerson();
	const { token } = await signIn(person.username, samplePassword);
	const send = async (name: string, text: string) => {
		// The file travels as form data. No Content-Type is set by hand, because the Request adds
		// it together with the boundary between the parts.
		const body = new FormData();
		body.append('file', new File([text], name));
		const headers = { Authorization: `Bearer ${token}` };
		const request = new Request('http://local/api/v1/contracts/upload', {
			method: 'POST',
			headers,
			body
		});
		return backend.fetch(request);
	};
	const answer = await send('Menus.html', '<h1>Menus</h1><p>On paper</p>');
	expect(await answer.json()).toMatchObject({
		title: 'Menus',
		content_markdown: '# Menus\n\nOn paper'
	});
	expect((await send('Menus.ppt', 'x')).status).toBe(422);
});
