import { expect, test, vi } from 'vitest';
import {
	reviewOf,
	type QualityDraftOperation,
	type QualityReviewSegment,
	type ReviewAnswer
} from '#lib/admin/quality-review.ts';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { deferred } from '#lib/testing.ts';
import type { Words } from './corrections.ts';
import { ReviewDesk } from './desk.svelte.ts';

type Sent = QualityDraftOperation & { draft_revision?: number | null };
/** What goes wrong with a correction: before it is stored, or with the answer after it */
type Mishap = { before?: Error; after?: Error };

const away = new ConnectionError();
const refused = (status: number) => new ApiError(`Refused: ${status}`, status);

/** A backend with two meetings that stores what it is sent, unless the test has other plans. */
function setUp() {
	const row = (row_id: string, start_time: number): QualityReviewSegment => ({
		row_id,
		text: `said ${row_id}`,
		original_text: `said ${row_id}`,
		speaker: 'Anna',
		start_time,
		end_time: start_time + 8
	});
	const drafts = new Map(
		['m1', 'm2'].map((id) => [
			id,
			{ revision: 0, status: 'assigned', segments: [row('a', 0), row('b', 10), row('c', 590)] }
		])
	);
	const mishaps: Mishap[] = [];
	const unreadable: Error[] = [];
	const sent: [string, Sent][] = [];

	function store(id: string, change: QualityDraftOperation) {
		const draft = drafts.get(id)!;
		const { operation, ...fields } = change;
		draft.revision++;
		if (operation === 'delete')
			draft.segments = draft.segments.filter(({ row_id }) => row_id !== change.row_id);
		else if (operation === 'insert') {
			const { after_row_id, ...words } = change;
			const at = draft.segments.findIndex(({ row_id }) => row_id === after_row_id);
			draft.segments = draft.segments.toSpliced(at + 1, 0, {
				...words,
				row_id: `new ${draft.revision}`
			});
		} else
			draft.segments = draft.segments.map((segment) =>
				segment.row_id === change.row_id ? { ...segment, ...fields } : segment
			);
	}

	const api = {
		detail: async (id: string | number) => {
			const failure = unreadable.shift();
			if (failure) throw failure;
			const { revision, status, segments } = drafts.get(String(id))!;
			return reviewOf({
				meeting_id: id,
				title: 'Round',
				duration_seconds: 600,
				media: {},
				status,
				draft_revision: revision,
				source_version_id: 1,
				segments: structuredClone(segments)
			} satisfies ReviewAnswer);
		},
		applyOperation: vi.fn(async (id: string | number, operation: Sent) => {
			sent.push([String(id), operation]);
			const { before, after } = mishaps.shift() ?? {};
			if (before) throw before;
			const { draft_revision, ...change } = operation;
			if (draft_revision !== drafts.get(String(id))!.revision) throw refused(409);
			store(String(id), change);
			if (after) throw after;
		}),
		finalize: vi.fn(async (id: string | number) => {
			drafts.get(String(id))!.status = 'awaiting_approval';
		})
	};
	const typed = {};
	const desk = new ReviewDesk(typed, () => {}, api);
	const rowOf = (id: string) => desk.rows.find(({ row_id }) => row_id === id)!;
	return {
		api,
		desk,
		drafts,
		mishaps,
		unreadable,
		store,
		rowOf,
		kinds: () => sent.map(([, { operation }]) => operation),
		textOf: (meeting: string, id: string) =>
			drafts.get(meeting)!.segments.find(({ row_id }) => row_id === id)?.text,
		correct(id: string, words: Partial<Words>) {
			desk.edit(rowOf(id));
			Object.assign(desk.review!.editOf(id)!.words, words);
		}
	};
}

async function opened(id = 'm1') {
	const all = setUp();
	await all.desk.open(id);
	return { ...all, review: all.desk.review! };
}

test.each<[string, Partial<Words>, Partial<Sent>[]]>([
	['nothing', {}, []],
	['blanks around the text', { text: '  said a\n' }, []],
	['a speaker', { speaker: 'Bo' }, [{ operation: 'speaker', speaker: 'Bo' }]],
	[
		'text and end',
		{ text: ' heard ', end_time: 9 },
		[
			{ operation: 'update', text: 'heard', draft_revision: 0 },
			{ operation: 'timing', start_time: 0, end_time: 9, draft_revision: 1 }
		]
	],
	['an emptied time', { start_time: null }, []]
])('a correction of %s sends only that, and the next segment follows', async (_, words, wanted) => {
	const { desk, correct, api } = await opened();
	correct('a', words);
	await desk.save();
	expect(api.applyOperation.mock.calls.map(([, operation]) => operation)).toEqual(
		wanted.map((operation) => expect.objectContaining({ row_id: 'a', ...operation }))
	);
	expect(desk.review!.editing).toBeNull();
	expect(desk.cursor!.active).toBe('b');
});

type Case = {
	mishap: Mishap;
	unreadable?: Error[];
	/** Whether it counts as saved at once, and how often it is sent until it is */
	first: boolean;
	sent: number;
};

const mishaps: [string, Case][] = [
	['the answer gets lost', { mishap: { after: away }, first: true, sent: 1 }],
	['the backend breaks after it', { mishap: { after: refused(502) }, first: true, sent: 1 }],
	[
		'the answer and the look at the review get lost',
		{ mishap: { after: away }, unreadable: [away], first: false, sent: 1 }
	],
	['it is stored, but can’t be read', { mishap: {}, unreadable: [away], first: false, sent: 1 }],
	['it never arrives', { mishap: { before: away }, first: false, sent: 2 }],
	['it is refused', { mishap: { before: refused(422) }, first: false, sent: 2 }]
];

test.each(mishaps)('nothing lands twice when %s', async (_, { mishap, first, sent, ...rest }) => {
	const actions: [string, (all: Awaited<ReturnType<typeof opened>>) => () => Promise<unknown>][] = [
		[
			'update',
			({ correct, review }) => {
				correct('a', { text: 'heard' });
				return () => review.saveEdit();
			}
		],
		[
			'insert',
			({ review, rowOf }) => {
				review.insertAfter(rowOf('a'));
				review.insertionAfter('a')!.words.text = 'omitted';
				return () => review.saveInsertion();
			}
		],
		[
			'delete',
			({ review, rowOf }) => {
				const segment = rowOf('a');
				return () => review.remove(segment);
			}
		]
	];
	for (const [kind, prepare] of actions) {
		const all = await opened();
		const act = prepare(all);
		all.mishaps.push(mishap);
		all.unreadable.push(...(rest.unreadable ?? []));
		await act();
		expect([kind, all.review.saving.state]).toEqual([kind, first ? 'saved' : 'error']);
		if (!first) await act();
		expect(all.review.saving.state).toBe('saved');
		expect(all.kinds()).toEqual(Array(sent).fill(kind));
		const count = { update: 3, insert: 4, delete: 2 }[kind];
		expect(all.review.record.segments).toHaveLength(count!);
		expect([all.review.editing, all.review.inserting]).toEqual([null, null]);
	}
});

test('a refused part keeps the others from nothing, and is the one result', async () => {
	const { desk, review, correct, kinds, mishaps, rowOf } = await opened();
	correct('a', { text: 'heard', speaker: 'Bo' });
	mishaps.push({ before: refused(422) });
	await desk.save();
	expect(kinds()).toEqual(['update', 'speaker']);
	expect(rowOf('a').speaker).toBe('Bo');
	expect([review.saving.error, review.editing]).toEqual(['Refused: 422', 'a']);
	// What was stored can be taken back in the same editor
	Object.assign(review.editOf('a')!.words, { text: 'said a', speaker: 'Anna' });
	await desk.save();
	expect(rowOf('a')).toMatchObject({ text: 'said a', speaker: 'Anna' });
});

test('what somebody else changed meanwhile is neither overwritten nor a reason to lose words', async () => {
	const { desk, review, correct, store, textOf, rowOf } = await opened();
	correct('a', { text: 'mine' });
	store('m1', { operation: 'speaker', row_id: 'a', speaker: 'Cleo' });
	await desk.save();
	expect(review.hasConflict).toBe(true);
	expect(review.editOf('a')?.words.text).toBe('mine');
	await desk.save();
	expect([textOf('m1', 'a'), rowOf('a').speaker]).toEqual(['mine', 'Cleo']);
	expect([review.hasConflict, review.editing]).toEqual([false, null]);

	// The row itself is gone: its words become speech to be added where it was
	correct('b', { text: 'still mine' });
	store('m1', { operation: 'delete', row_id: 'b' });
	await desk.save();
	expect(review.saving.error).toBe('Somebody else removed this segment.');
	expect(review.insertionAfter('a')?.words.text).toBe('still mine');
	await review.saveInsertion();
	expect(desk.rows.map(({ text }) => text)).toEqual(['mine', 'still mine', 'said c']);
});

test('a line that changed under typed words is never written over unseen', async () => {
	const { desk, review, correct, store, textOf } = await opened();
	correct('a', { text: 'mine', end_time: 9 });
	store('m1', { operation: 'update', row_id: 'a', text: 'theirs' });
	store('m1', { operation: 'timing', row_id: 'a', start_time: 1, end_time: 8 });
	// As a new address for the recording does: from here on the revision is theirs
	await review.read();
	await desk.save();
	expect([textOf('m1', 'a'), review.hasConflict, review.editing]).toEqual(['theirs', true, 'a']);
	expect(review.record.segments[0]).toMatchObject({ start_time: 1, end_time: 9 });
	await desk.save();
	expect([textOf('m1', 'a'), review.hasConflict]).toEqual(['mine', false]);
});

test('a row that is opened anew during its save begins with what was stored', async () => {
	const { desk, api, review, correct, rowOf, kinds } = await opened();
	const apply = api.applyOperation.getMockImplementation()!;
	const slowly = async (act: () => Promise<unknown>, meanwhile: () => void) => {
		const { promise, resolve } = deferred<void>();
		api.applyOperation.mockImplementationOnce(async (...args) => {
			await promise;
			return apply(...args);
		});
		const done = act();
		meanwhile();
		resolve();
		await done;
	};
	correct('a', { text: 'heard' });
	await slowly(desk.save, () => {
		review.cancelEdit();
		desk.edit(rowOf('a'));
	});
	expect([review.editing, review.editOf('a')!.words.text]).toEqual(['a', 'heard']);
	await desk.save();
	expect(kinds()).toEqual(['update']);

	review.insertAfter(rowOf('a'));
	review.insertionAfter('a')!.words.text = 'first';
	await slowly(review.saveInsertion, () => {
		review.cancelInsertion();
		review.insertAfter(rowOf('a'));
		review.insertionAfter('a')!.words.text = 'second';
	});
	expect([review.inserting, review.insertionAfter('a')?.words.text]).toEqual(['a', 'second']);
});

test('what is on its way belongs to its own meeting', async () => {
	const { desk, api, correct, textOf, review } = await opened();
	const { promise, resolve } = deferred<void>();
	const apply = api.applyOperation.getMockImplementation()!;
	api.applyOperation.mockImplementationOnce(async (...args) => {
		await promise;
		return apply(...args);
	});
	correct('a', { text: 'heard', speaker: 'Bo' });
	const saving = desk.save();
	await desk.save();
	expect(api.applyOperation).toHaveBeenCalledOnce();
	await desk.open('m2');
	correct('b', { text: 'elsewhere' });
	resolve();
	await saving;
	expect([textOf('m1', 'a'), textOf('m2', 'a')]).toEqual(['heard', 'said a']);
	expect([desk.review!.id, desk.review!.editing, desk.cursor!.active]).toEqual(['m2', 'b', 'b']);
	expect(desk.review!.saving.state).toBe('idle');
	await desk.open('m1');
	expect(desk.review).toBe(review);
	expect(desk.rows[0]!.speaker).toBe('Bo');
});

test('typed words wait for their row, and for the submission', async () => {
	const { desk, review, correct, api } = await opened();
	correct('a', { text: 'half a' });
	correct('b', {});
	expect(review.editing).toBe('b');
	review.askToSubmit();
	expect(review.saving.error).toBe('Save or cancel your open correction first.');
	expect([review.asksToSubmit, review.editing]).toEqual([false, 'a']);
	expect(review.editOf('a')!.words.text).toBe('half a');
	review.cancelEdit();
	review.askToSubmit();
	expect(review.asksToSubmit).toBe(true);
	await review.submit();
	expect(api.finalize).toHaveBeenCalledOnce();
	expect([review.savedLabel, review.canEdit]).toEqual(['Submitted for approval', false]);
	desk.editActive();
	expect(review.editing).toBeNull();
});

test('a submission without an answer is looked up, not repeated', async () => {
	const { review, api, unreadable } = await opened();
	const finalize = api.finalize.getMockImplementation()!;
	api.finalize.mockImplementationOnce(async (id) => {
		await finalize(id);
		throw away;
	});
	unreadable.push(away);
	await review.submit();
	expect(review.saving.state).toBe('error');
	await review.retry!();
	expect([review.saving.state, api.finalize.mock.calls.length]).toEqual(['saved', 1]);
});

test('an end of the access closes that meeting alone, and forgets what was typed', async () => {
	const { desk, correct, mishaps, unreadable } = await opened();
	unreadable.push(refused(403));
	await desk.open('m2');
	expect([desk.review?.id, desk.hasEnded, desk.error]).toEqual(['m1', false, 'Refused: 403']);
	correct('a', { text: 'heard', speaker: 'Bo' });
	mishaps.push({ before: refused(403) });
	await desk.save();
	expect([desk.review, desk.hasEnded]).toEqual([undefined, true]);
	await desk.open('m1');
	expect(desk.hasEnded).toBe(false);
	expect(desk.review!.editOf('a')).toBeUndefined();
});

test('after a removal the keyboard goes on where the segment was', async () => {
	const { desk, review, rowOf } = await opened();
	desk.cursor!.playFrom(rowOf('b'));
	expect(desk.player!.position).toBe(10);
	await review.remove(rowOf('b'));
	desk.cursor!.step(1);
	expect(desk.cursor!.active).toBe('c');
	desk.cursor!.step(1);
	expect(desk.cursor!.active).toBe('c');
});

test('added speech that is typed on while it is being stored becomes a correction', async () => {
	const { review, rowOf, unreadable, kinds } = await opened();
	review.insertAfter(rowOf('a'));
	review.insertionAfter('a')!.words.text = 'omit';
	unreadable.push(away);
	await review.saveInsertion();
	review.insertionAfter('a')!.words.text = 'omitted';
	await review.saveInsertion();
	expect([review.inserting, review.editing]).toEqual([null, 'new 1']);
	await review.saveEdit();
	expect(kinds()).toEqual(['insert', 'update']);
	expect(review.record.segments.map(({ text }) => text)).toEqual([
		'said a',
		'omitted',
		'said b',
		'said c'
	]);
});

test.each([
	['between two segments', 'a', {}, [8, 10]],
	['after the last one', 'c', {}, [598, 600]],
	['before one that overlaps', 'a', { start_time: 4 }, [8, 8]]
])('omitted speech is proposed %s', async (_, id, next, [start_time, end_time]) => {
	const { desk, review, drafts, rowOf } = await opened();
	Object.assign(drafts.get('m1')!.segments[1]!, next);
	await review.read();
	review.insertAfter(rowOf(id));
	expect(review.insertionAfter(id)!.words).toEqual({
		text: '',
		speaker: 'Anna',
		start_time,
		end_time
	});
	expect(desk.rows).toHaveLength(3);
});
