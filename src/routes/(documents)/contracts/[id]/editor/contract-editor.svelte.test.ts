import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { ContractEditorState, ExportReadiness } from '#lib/documents/contract-editor.ts';
import { NoAgreementError } from '#lib/documents/meeting-contracts.ts';
import { tokenFor } from '#lib/testing.ts';
import { ContractChat } from './chat/contract-chat.svelte.ts';
import { PdfExport, type GapAnswers } from './export/pdf-export.svelte.ts';
import { MeetingDraft } from './meeting/meeting-draft.svelte.ts';
import { OpenContract } from './open-contract.svelte.ts';
import { VersionHistory } from './versions/version-history.svelte.ts';

/** What the backend holds, and what reached it in which order */
let stored: Omit<ContractEditorState, 'contract_id'> & { current_version: number };
let log: string[];
let isAway: boolean;
let contract: OpenContract;

const requests = {
	getEditorState: async (id: number) => ({ contract_id: id, ...stored }),
	getVersions: async () => [],
	saveVersion: async (_id: number, markdown: string, message: string) => {
		if (isAway) throw new ConnectionError();
		log.push(`${message}: ${markdown}`);
		stored = { current_markdown: markdown, current_version: stored.current_version + 1 };
		return { version_number: stored.current_version };
	}
};

beforeEach(async () => {
	vi.useFakeTimers();
	vi.spyOn(console, 'error').mockReturnValue();
	vi.spyOn(console, 'log').mockReturnValue();
	sessionStorage.clear();
	authStore.signIn({ access_token: tokenFor('anna') });
	stored = { title: 'Lease', current_markdown: 'a', current_version: 1 };
	log = [];
	isAway = false;
	contract = new OpenContract(requests);
	await contract.load(5);
});
afterEach(() => {
	contract.leave();
	vi.useRealTimers();
});

const said = () => contract.conversation.messages.map(({ role, content }) => [role, content]);

test('it saves by itself, and after a failure what stands there by then', async () => {
	expect(contract).toMatchObject({ title: 'Lease', version: '1', text: 'a', flowState: 'editing' });
	isAway = true;
	contract.type('ab');
	await vi.advanceTimersByTimeAsync(5000);
	expect(contract.saving!.error).toBe(
		'Auto-save failed. Your changes are still only in this browser.'
	);
	isAway = false;
	contract.type('abc');
	contract.retry();
	await vi.advanceTimersByTimeAsync(0);
	expect([log, contract.savedLabel]).toEqual([['Auto-save: abc'], 'Auto-saved v2']);
	expect(said()).toEqual([['system', 'Auto-saved as version 2']]);
	// A backend without a text takes none away
	stored = { current_markdown: ' ', current_version: 0 };
	await contract.load();
	expect(contract).toMatchObject({ title: 'Contract', version: '0.0.0', text: 'abc' });
});

function openChat(answer: () => Promise<object>) {
	const request = (name: string) => async () => {
		log.push(name);
		return (await answer()) as never;
	};
	return new ContractChat(contract, {
		sendMessage: request('chat'),
		approve: request('approve'),
		reject: request('reject'),
		clearChat: request('clear')
	});
}

test.each<[string, (chat: ContractChat) => Promise<unknown>, string[]]>([
	['a message', (chat) => chat.send('Shorter'), ['Auto-save: ab', 'chat']],
	['an approval', (chat) => chat.approve(1, 'x'), ['Auto-save: ab', 'approve']],
	['a rejection, which takes back what was typed', (chat) => chat.reject(1), ['reject']]
])('%s: the text is saved first, and waits for the answer', async (_, act, expected) => {
	const { promise, resolve } = Promise.withResolvers<object>();
	const chat = openChat(() => promise);
	contract.type('ab');
	const acting = act(chat);
	await vi.advanceTimersByTimeAsync(6000);
	expect([log, contract.isReadOnly]).toEqual([expected, true]);
	resolve({ message_id: 1 });
	await acting;
	expect([contract.text, contract.isReadOnly]).toEqual([stored.current_markdown, false]);
});

test('what can’t be saved keeps everything else from happening', async () => {
	const chat = openChat(async () => ({}));
	isAway = true;
	contract.type('ab');
	expect(await chat.send('Shorter')).toBe(false);
	await expect(chat.approve(1, 'x')).rejects.toThrow();
	expect([log, said(), contract.text]).toEqual([[], [], 'ab']);
	expect(contract.conversation.report.failure?.message).toBe(
		'Could not send that message. Try again.'
	);
});

test('a failed rejection gives back what was typed', async () => {
	const chat = openChat(() => Promise.reject(new ApiError('No', 500)));
	contract.type('ab');
	await chat.reject(1);
	expect(contract.text).toBe('ab');
	await vi.advanceTimersByTimeAsync(5000);
	expect(log).toEqual(['reject', 'Auto-save: ab']);
});

test('a version that is saved meanwhile holds what the assistant has written', async () => {
	const { promise, resolve } = Promise.withResolvers<object>();
	const asking = openChat(() => promise).send('Price is 5');
	const saving = contract.saveVersion('Mine');
	stored = { current_markdown: 'a for 5', current_version: 2 };
	resolve({ message_id: 1, updated_markdown: 'a for 5', version: 2 });
	await Promise.all([asking, saving]);
	expect(log).toEqual(['chat', 'Mine: a for 5']);
});

test('a step whose answer got lost isn’t taken twice', async () => {
	const lost = async (): Promise<never> => {
		throw new ConnectionError();
	};
	const proposal = { id: 1, role: 'assistant' as const, content: '' };
	contract.conversation.take([{ ...proposal, staged_for_commit: true }]);
	const chat = openChat(lost);
	await expect(chat.approve(1, 'x')).rejects.toThrow();

	contract.conversation.take([{ ...proposal, staged_for_commit: true }]);
	stored = { ...stored, current_markdown: 'b', chat_history: [proposal] };
	await chat.approve(1, 'x');
	expect([contract.text, contract.conversation.report.status]).toEqual([
		'b',
		'Changes approved and saved as a new version.'
	]);

	const restoreVersion = vi.fn(lost);
	const history = new VersionHistory(contract, { restoreVersion, compareVersions: lost });
	await history.restore(1);
	expect(history.report.failure?.message).toBe('Could not restore version 1.');
	restoreVersion.mockImplementation(() => {
		stored = { ...stored, current_version: 2 };
		return lost();
	});
	await history.restore(1);
	expect(history.report.status).toBe('Version 1 restored as the newest version.');
});

test('whoever returns goes on from the newest text, unless something was typed here', async () => {
	stored = { current_markdown: 'from another tab', current_version: 2 };
	contract.type('ab');
	await contract.refresh();
	expect(contract.text).toBe('ab');
	contract.type('a');
	await contract.refresh();
	expect(contract).toMatchObject({ text: 'from another tab', version: '2' });
});

const gap = { key: 'price' };
const notReady = (questions: string[]): ExportReadiness => ({
	is_ready: false,
	issues: [
		{
			type: 'placeholder',
			severity: 'error',
			message: '',
			needs_placeholders: [
				gap,
				{ key: 'Client Signature' },
				{ key: 'Sign here' },
				{ key: 'Signed on' }
			]
		},
		{ type: 'clarifying_questions', severity: 'info', message: '', details: questions }
	]
});

function openExport(changes: Partial<ConstructorParameters<typeof PdfExport>[2]> = {}) {
	const form = {
		fields: { answers: {}, needs: {} } as GapAnswers,
		discard: () => (form.fields = { answers: {}, needs: {} })
	};
	const pdf = new PdfExport(contract, form, {
		getExportReadiness: async () => notReady(['When?', 'Where?']),
		exportPdf: async (_id, force) => {
			log.push(`export ${force}`);
			return {};
		},
		fetchPdf: async () => ({ file: new Blob(), name: undefined }),
		fillGaps: async (_id, sent) => {
			log.push(JSON.stringify(sent));
			return { diff_preview: {}, message_id: 3 };
		},
		regenerateQuestions: async () => ({ questions: ['Where?', 'Who?'] }),
		approve: async () => ({ updated_markdown: 'filled' }),
		...changes
	});
	return { pdf, form };
}

test('gaps go to the assistant, and what nobody can fill keeps no PDF back', async () => {
	const { pdf, form } = openExport();
	await pdf.run();
	expect(pdf.placeholders.map(({ key }) => key)).toEqual(['price', 'Signed on']);
	await pdf.fill();
	expect(pdf.error).toMatch(/^Fill in at least one/);
	form.fields.answers = { 'When?': 'Soon', 'Where?': 'Here' };
	await pdf.regenerate();
	expect([pdf.questions, form.fields.answers]).toEqual([['Where?', 'Who?'], { 'Where?': 'Here' }]);
	form.fields.answers = { 'Where?': ' ' };
	form.fields.needs = { price: '500' };
	await pdf.fill();
	await pdf.applyAndExport();
	expect(log).toEqual(['{"needs":{"price":"500"}}', 'export true']);
	expect([contract.text, pdf.isOpen, form.fields.needs]).toEqual(['filled', false, {}]);
	expect(contract.savedLabel).toBe('PDF downloaded');
});

test('without a check the export says what is missing, or fails', async () => {
	const refusal = { detail: { readiness: notReady([]) } };
	const exportPdf = vi
		.fn()
		.mockRejectedValueOnce(new ApiError('', 422, refusal))
		.mockRejectedValueOnce(new ApiError('', 422, { detail: 'No' }));
	const getExportReadiness = () => Promise.reject(new Error('away'));
	const { pdf } = openExport({ exportPdf, getExportReadiness });
	await pdf.run();
	expect([pdf.isOpen, contract.saving!.error]).toEqual([true, undefined]);
	await pdf.exportAnyway();
	expect([pdf.isOpen, contract.saving!.error]).toEqual([false, 'Could not export the PDF.']);
	contract.retry();
	await vi.advanceTimersByTimeAsync(0);
	expect(exportPdf.mock.calls).toEqual([
		[5, false],
		[5, true],
		[5, true]
	]);
});

function openDraft(changes: Partial<ConstructorParameters<typeof MeetingDraft>[3]> = {}) {
	contract.leave();
	contract = new OpenContract(requests);
	const moved = vi.fn();
	const draft = new MeetingDraft(7, contract, moved, {
		getLatestContract: async () => null,
		getContractReadiness: async () => ({ should_warn: false, recommended_type: 'nda' }),
		createContractEditorFromMeeting: async () => ({ id: 8, current_markdown: 'new' }),
		submitContractAudioAnswer: async () => ({}),
		...changes
	});
	return { draft, moved };
}

test('a meeting’s contract opens with the proposals that still wait', async () => {
	const { draft, moved } = openDraft({
		getLatestContract: async () => ({
			id: 8,
			version: 3,
			markdown: 'old',
			chat_history: [{ id: 1, role: 'assistant', content: 'Shorter?', staged_for_commit: true }]
		})
	});
	await draft.open();
	expect(contract).toMatchObject({ id: 8, text: 'old', version: '3', flowState: 'editing' });
	expect(contract.conversation.messages[0]).toMatchObject({ id: 1, stagedForCommit: true });
	expect(moved.mock.calls).toEqual([[8]]);
});

test('a draft that is refused comes when it is wanted all the same', async () => {
	const refusal = (verdict: string) => new NoAgreementError('Nothing agreed', { verdict });
	const createContractEditorFromMeeting = vi
		.fn()
		.mockRejectedValueOnce(refusal('thin'))
		.mockRejectedValueOnce(refusal('not_an_agreement'))
		.mockResolvedValueOnce({ contractId: 8, current_markdown_content: 'gaps', total_versions: 2 });
	const { draft, moved } = openDraft({ createContractEditorFromMeeting });
	await draft.open();
	expect([draft.offersTypes, draft.recommendedType, draft.warns]).toEqual([true, 'nda', false]);
	await draft.generate('barter', 'barter');
	expect(draft.refused).toEqual({ type: 'barter', label: 'barter' });
	await draft.generate('barter', 'barter', true);
	expect(draft.readiness?.verdict).toBe('not_an_agreement');
	await draft.generate('barter', 'barter', true);
	expect(createContractEditorFromMeeting.mock.calls.map(([, , , force]) => force)).toEqual([
		false,
		true,
		true
	]);
	expect(contract).toMatchObject({ id: 8, text: 'gaps', version: '0.0.2' });
	expect(moved).toHaveBeenCalledOnce();
});

test.each([
	['nobody waits for it any more', { id: 8 }, true, ''],
	['it has no number', {}, false, 'Failed to generate contract. Please try again.']
])('a draft leads nowhere when %s', async (_, answer, leaves, failure) => {
	const { draft, moved } = openDraft({ createContractEditorFromMeeting: async () => answer });
	await draft.open();
	const drafting = draft.generate('nda', 'NDA');
	if (leaves) contract.leave();
	await drafting;
	expect([moved.mock.calls, contract.failure]).toEqual([[], failure]);
});
