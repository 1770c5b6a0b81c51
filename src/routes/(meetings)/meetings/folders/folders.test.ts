import { expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { deferred } from '#lib/testing.ts';
import { organizeFolders, type MeetingFolderRecord, type MeetingListItem } from './folder.ts';
import { folderFailure, FolderLibrary } from './folder-library.svelte.ts';

const folder = (id: number, parent_id: number | null = null, change = {}): MeetingFolderRecord => ({
	...{ id, parent_id, name: `Folder ${id}`, folder_type: 'private' },
	...{ created_at: '', updated_at: '' },
	...change
});

const meetingsOf = (count: number, from: number): MeetingListItem[] =>
	Array.from({ length: count }, (_, i) => ({
		...{ name: `Sales sync ${from}.${i}`, date: '', description: '', href: '' },
		status: 'completed'
	}));

type Collections = { private: MeetingFolderRecord[]; team: MeetingFolderRecord[] };

async function libraryOf(found: Partial<Collections>, sizes: Record<number, number> = {}) {
	const library = new FolderLibrary({
		fetchFolders: async (type) => [...(found[type] ?? [])],
		fetchFolderMeetings: async (id) => meetingsOf(sizes[id] ?? 0, id)
	});
	library.showTeam(null);
	await expect.poll(() => library.meetings.data).toBeDefined();
	return library;
}

const shapeOf = (folders: { id: number; children: unknown[] }[]): unknown[] =>
	folders.map(({ id, children }) => [id, ...shapeOf(children as typeof folders)]);

test.each([
	['a flat list', [folder(3, 1), folder(1), folder(2, 9)], [[1, [3]], [2]]],
	[
		'a tree as it was sent',
		[folder(4), folder(1, null, { children: [folder(3, 1)] }), folder(3, 1)],
		[[4], [1, [3]], [3]]
	]
])('folders come from %s', (_, records, shape) =>
	expect(shapeOf(organizeFolders(records))).toEqual(shape)
);

test('a subfolder of the first of two open folders shows its meetings, and what lies deeper', async () => {
	const library = await libraryOf(
		{ private: [folder(1), folder(2), folder(3, 1), folder(4, 2), folder(5, 3)] },
		{ 3: 6, 5: 3 }
	);
	const [first, second] = library.tree;
	expect(library.view).toBe(first);
	library.toggleFolder(first!);
	library.toggleFolder(second!);
	library.selectSubfolder(first!, 'Folder 3');
	expect(library.folder).toBe(first);
	expect(library.view?.id).toBe(3);
	expect(library.isExpanded(second!)).toBe(true);

	await expect.poll(() => [library.total, library.shown.length]).toEqual([9, 8]);
	library.expand();
	expect(library.shown).toHaveLength(9);
	expect(library.canCollapse).toBe(true);
	library.search = 'SALES SYNC 5';
	expect([library.matching.length, library.canCollapse]).toEqual([3, false]);
	library.status = 'scheduled';
	expect(library.shown).toEqual([]);
	library.clearFilters();
	expect(library.shown).toHaveLength(8);
});

test('the other collection shows the folder of the same name, or none', async () => {
	const library = await libraryOf({
		private: [folder(1, null, { name: 'Clients' }), folder(2)],
		team: [folder(7), folder(8, null, { name: 'Clients' }), folder(9, null, { name: 'Clients' })]
	});
	library.tab = 'team';
	expect(library.view?.id).toBe(8);
	library.toggleFolder(library.tree[2]!);
	expect(library.view?.id).toBe(9);
	library.tab = 'private';
	library.toggleFolder(library.tree[1]!);
	library.tab = 'team';
	expect(library.view).toBeUndefined();
});

test('who has no folders finds the meetings all the same', async () => {
	const library = await libraryOf({}, { [-1]: 2, [-2]: 1 });
	expect([library.view?.name, library.total]).toEqual(['All Meetings', 2]);
	library.tab = 'team';
	expect(library.tree).toEqual([]);
	library.showTeam('3');
	await expect.poll(() => library.view?.name).toBe('Team Meetings');
	library.teams = [{ id: 3, name: 'Design' }] as typeof library.teams;
	await expect.poll(() => [library.view?.name, library.total]).toEqual(['Design Meetings', 1]);
});

test('the team that was chosen last wins', async () => {
	const answers = new Map<unknown, ReturnType<typeof deferred<MeetingFolderRecord[]>>>();
	const library = new FolderLibrary({
		fetchFolders: async (type, teamId) => {
			if (type === 'private') return [];
			answers.set(teamId, deferred());
			return answers.get(teamId)!.promise;
		},
		fetchFolderMeetings: async () => []
	});
	library.showTeam('1');
	library.showTeam('2');
	answers.get('2')!.resolve([folder(2)]);
	answers.get('1')!.resolve([folder(1)]);
	await expect.poll(() => shapeOf(library.tree)).toEqual([[2]]);
});

test('what is silent or fails leaves the rest alone, and looks empty nowhere', async () => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	let isDown = true;
	const library = new FolderLibrary({
		fetchFolders: (type) =>
			type === 'team'
				? new Promise(() => {})
				: Promise.resolve([folder(1), folder(2), folder(3, 1), folder(4, 3)]),
		fetchFolderMeetings: async (id) => {
			if (id === 2) return new Promise(() => {});
			if (id === 4 && isDown) throw new Error('500');
			return meetingsOf(id === 3 ? 2 : 0, id);
		}
	});
	library.showTeam(null);
	await expect.poll(() => library.meetings.data).toEqual([]);
	library.toggleFolder(library.tree[1]!);
	expect(library.meetings).toEqual({ data: undefined, error: undefined });
	library.selectSubfolder(library.tree[0]!, 'Folder 3');
	await expect.poll(() => [library.total, !!library.meetings.error]).toEqual([2, true]);
	isDown = false;
	library.loadMeetings();
	await expect.poll(() => library.meetings.error).toBeUndefined();
});

test.each([
	[new ApiError('Unable to load team folders (500).', 500), 'Unable to load team folders (500).'],
	[new ConnectionError(), /^Backend unavailable. Please try again later. \(Can't reach Quillora/],
	[new SyntaxError('Unexpected token'), 'Backend unavailable. Please try again later.']
])('%s reads in words', (error, text) => expect(folderFailure(error)).toMatch(text));
