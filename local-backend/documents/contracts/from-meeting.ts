import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../../accounts/sessions.ts';
import { transcribe } from '../../capture/transcripts.ts';
import { formOf, sentFile } from '../../form.ts';
import { meetingFor } from '../../meetings/meetings.ts';
import { bodyOf, refuse } from '../../request.ts';
import { editorState, say } from './chat.ts';
import { addContract, contractRecord, contractsOfMeeting } from './contract.ts';
import { draft } from './drafting.ts';
import { gapsIn } from './gaps.ts';
import { agreementIn } from './meeting-agreement.ts';

const THINKING_MS = 800;

export const fromMeeting = new Hono<Signed>();
const address = '/api/v1/meetings/:id/contract';

fromMeeting.get(`${address}/latest`, signedIn, (c) => {
	const [latest] = contractsOfMeeting(meetingFor(c.get('person'), c.req.param('id')));
	if (!latest) return c.body(null, 204);
	const state = editorState(latest);
	return c.json({ ...contractRecord(latest), ...state, markdown: state.current_markdown });
});

fromMeeting.get(`${address}/readiness`, signedIn, (c) =>
	c.json(agreementIn(meetingFor(c.get('person'), c.req.param('id'))).readiness)
);

fromMeeting.post(`${address}/answer`, signedIn, async (c) => {
	meetingFor(c.get('person'), c.req.param('id'));
	const { audio } = await formOf(c, v.object({ audio: sentFile('Nothing was recorded') }));
	return c.json({
		transcription: transcribe(audio, null),
		answer: 'Send this to have it considered for the contract, or change it first.'
	});
});

const wish = v.object({
	title: v.optional(v.string()),
	contract_type: v.optional(v.string(), 'generic'),
	force: v.optional(v.boolean(), false)
});

fromMeeting.post('/api/v1/contracts/from-meeting/:id/editor', signedIn, async (c) => {
	const person = c.get('person');
	const meeting = meetingFor(person, c.req.param('id'));
	const { contract_type, force, title = `Agreement: ${meeting.name}` } = await bodyOf(c, wish);
	const { readiness, ...brief } = agreementIn(meeting);
	await wait(THINKING_MS);
	if (readiness.verdict === 'not_an_agreement' && !force)
		refuse(409, {
			error: 'no_agreement_in_meeting',
			message: `I found no agreement in “${meeting.name}”.`,
			readiness,
			meeting_name: meeting.name
		});
	const contract = addContract(person, {
		title,
		contract_type,
		meeting_id: meeting.id,
		content_markdown: draft({ title, ...brief })
	});
	const gaps = gapsIn(contract.content_markdown).length;
	say(
		contract,
		'assistant',
		`This is the first draft. ${gaps === 1 ? 'One gap is' : `${gaps} gaps are`} left to fill.`
	);
	return c.json(editorState(contract), 201);
});
