/*
 * Tells whether a contract is ready to leave as a PDF, makes that PDF, and takes in answers to
 * what is still open. Readiness is worked out from the text on each request and stored nowhere.
 * Answers don't go straight into the contract: they become a proposal through propose, which has
 * to be approved in the chat before an export sees them.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { ExportReadiness } from '../../../src/lib/documents/contract-editor.ts';
import { signedIn, type Signed } from '../../accounts/sessions.ts';
import { bodyOf, refuse } from '../../request.ts';
import type { Change } from './changes.ts';
import { propose } from './chat.ts';
import { contractFor, type ContractRow } from './contract.ts';
import { fillGaps, gapsIn } from './gaps.ts';
import { makePdf } from './pdf.ts';
import { silentTerms, terms } from './terms.ts';

const questionsFor = (text: string) => silentTerms(text).map(({ question }) => question);

/** Only a gap keeps a contract from being exported; the rest is advice. */
function readinessOf({ content_markdown: text }: ContractRow): ExportReadiness {
	const gaps = gapsIn(text);
	const questions = questionsFor(text);
	const issues: ExportReadiness['issues'] = [];
	if (gaps.length)
		issues.push({
			type: 'placeholder',
			severity: 'error',
			message: 'The contract has gaps.',
			needs_placeholders: gaps
		});
	if (questions.length)
		issues.push({
			type: 'clarifying_questions',
			severity: 'info',
			message: 'The contract is silent about some things.',
			details: questions
		});
	// Either word is enough anywhere in the text, in a heading as well as in a sentence.
	if (!/signature|signed/i.test(text))
		issues.push({
			type: 'signatures',
			severity: 'warning',
			message: 'There is no place to sign.',
			suggestion: 'Add a section for the signatures at the end.'
		});
	return { is_ready: !gaps.length, issues };
}

export const exporting = new Hono<Signed>();
const address = '/api/v1/contracts/:id{\\d+}';

exporting.get(`${address}/export-readiness`, signedIn, (c) =>
	c.json(readinessOf(contractFor(c.get('person'), c.req.param('id'))))
);

exporting.post(`${address}/export-pdf-editor`, signedIn, async (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const { force } = await bodyOf(c, v.object({ force: v.optional(v.boolean(), false) }));
	const readiness = readinessOf(contract);
	// The refusal brings the readiness along, so the gaps can be shown at once. With force, the
	// contract goes out with its gaps in it.
	if (!force && !readiness.is_ready) refuse(422, { message: 'This contract has gaps.', readiness });
	// Nothing is rendered yet. The PDF is made when this address is opened, from the text as it is
	// then.
	return c.json({ pdf_url: `/api/v1/contracts/${contract.id}/pdf` });
});

exporting.get(`${address}/pdf`, signedIn, async (c) => {
	const { id, title, content_markdown } = contractFor(c.get('person'), c.req.param('id'));
	const pdf = await makePdf(title, content_markdown);
	// These signs are trouble in file names, and a quote would also end the name in the header
	// early: 'Rent: "A/B"' becomes "Rent AB". If nothing remains, the test below fails as well and
	// the name falls back to the id.
	const name = title.replaceAll(/[\\/:*?"<>|;]+/g, '');
	// Headers hold no other letters
	const filename = /^[ -~]+$/.test(name) ? name : `contract_${id}`;
	c.header('Content-Type', 'application/pdf');
	c.header('Content-Disposition', `attachment; filename="${filename}.pdf"`);
	return c.body(pdf);
});

const answers = v.optional(v.record(v.string(), v.string()), {});

exporting.post(`${address}/fill-and-export`, signedIn, async (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const { needs, questions } = await bodyOf(c, v.object({ needs: answers, questions: answers }));
	// An answer to a known question goes under the title of its term; any other question becomes
	// the heading itself.
	const headingFor = (asked: string) =>
		terms.find(({ question }) => question === asked)?.title ?? asked;
	// The order counts, since the changes are applied one after the other: gaps are filled first,
	// so a gap written in an answer stays open. Each answer then goes below the previous one,
	// above the signatures if there are any.
	const changes: Change[] = [
		{ kind: 'fill', values: needs },
		...Object.entries(questions).map(([question, answer]): Change => {
			return { kind: 'add', text: `## ${headingFor(question)}\n\n${answer.trim()}` };
		})
	];
	const proposal = propose(contract, changes, 'I would put your answers into the contract.');
	if (!proposal) return refuse(409, 'These gaps are no longer in the contract.');
	return c.json({ message_id: proposal.message.id, diff_preview: proposal.diff_preview });
});

exporting.post(`${address}/regenerate-questions`, signedIn, async (c) => {
	const { content_markdown: text } = contractFor(c.get('person'), c.req.param('id'));
	const { needs } = await bodyOf(c, v.object({ needs: answers }));
	// The gaps are filled in a copy of the text only, to see which questions the values settle;
	// the contract stays as it is. With five questions before and three after, filtered_count is
	// 2.
	const questions = questionsFor(fillGaps(text, needs));
	return c.json({ questions, filtered_count: questionsFor(text).length - questions.length });
});
