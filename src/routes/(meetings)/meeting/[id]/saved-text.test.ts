import { expect, test, vi } from 'vitest';
import type { OpenMeeting } from './open-meeting.svelte.ts';
import { Transcript } from './source/transcript/transcript.svelte.ts';
import { SummaryEditor } from './summary/summary-editor.svelte.ts';

test('a corrected transcript shows, though it can’t be loaded anew', async () => {
	const get = vi.fn();
	const transcript = new Transcript('5', { get, patch: vi.fn() });
	get.mockResolvedValueOnce([
		{ segment_id: 1, speaker: 'SPEAKER_00', text: 'Helo' },
		{ segment_id: 2, speaker: 'SPEAKER_01', text: 'Hi' }
	]);
	await transcript.load();

	get.mockRejectedValue(new Error('HTTP 500'));
	transcript.edit(transcript.segments[0]!);
	transcript.editedText = ' Hello ';
	await transcript.saveEdit();
	expect(transcript.editedId).toBeUndefined();
	transcript.rename.open({ key: '', speaker: '', rawSpeaker: 'SPEAKER_01', segments: [] });
	transcript.rename.name = 'Bo';
	await transcript.rename.submit();
	expect(transcript.segments).toMatchObject([
		{ text: 'Hello' },
		{ text: 'Hi', display_speaker: 'Bo' }
	]);
	expect(transcript.segments[0]).not.toHaveProperty('display_speaker');
});

test('the editor of the summary stays until the page shows what was saved', async () => {
	const refreshAfterChange = vi.fn(async () => false);
	const meeting = { id: '5', refreshAfterChange } as unknown as OpenMeeting;
	const editor = new SummaryEditor(meeting, { get: vi.fn(), patch: vi.fn() });
	editor.isEditing = true;
	editor.text = 'New';
	await editor.save();
	expect([editor.isEditing, editor.text]).toEqual([true, 'New']);
	refreshAfterChange.mockResolvedValue(true);
	await editor.save();
	expect(editor.isEditing).toBe(false);
});
