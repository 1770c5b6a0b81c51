import { SvelteMap, SvelteSet } from 'svelte/reactivity';
import { ApiError, messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { Team } from '#lib/organisation/team.ts';
import {
	ALL_MEETINGS,
	filterFolderMeetings,
	organizeFolders,
	TEAM_MEETINGS,
	withSubfolders,
	type FolderType,
	type MeetingFolder,
	type MeetingFolderRecord,
	type MeetingListItem
} from './folder.ts';
import * as folderRequests from './requests.ts';

const FIRST = 8;
const UNAVAILABLE = 'Backend unavailable. Please try again later.';

type Chosen = Pick<MeetingFolder, 'id' | 'name'>;

function standIn(
	id: number,
	name: string,
	folder_type: FolderType,
	team_id: number | null = null
): MeetingFolderRecord {
	const now = new Date().toISOString();
	return { id, name, folder_type, team_id, created_at: now, updated_at: now };
}

/** The other collection may have a folder of the same name. */
const find = (folders: MeetingFolder[], chosen?: Chosen) =>
	folders.find(({ id }) => id === chosen?.id) ?? folders.find(({ name }) => name === chosen?.name);

/** Somebody's folders with their meetings, and which of them the page shows. */
export class FolderLibrary {
	/** To name the chosen team */
	teams = $state.raw<Team[]>([]);
	#tab = $state<FolderType>('private');
	#teamId = $state<string | null>();
	#folder = $state.raw<Chosen>();
	#subfolder = $state.raw<Chosen>();
	#expanded = new SvelteSet<number>();
	#search = $state('');
	#status = $state('');
	#showsAll = $state(false);
	#requests: typeof folderRequests;
	#trees = {
		private: new Latest((teamId: string | null) => this.#fetchTree('private', teamId)),
		team: new Latest((teamId: string | null) => this.#fetchTree('team', teamId))
	};
	/** Of each folder that was looked into, by its id */
	#found = new SvelteMap<number, Latest<MeetingListItem[]>>();

	readonly tree = $derived.by(() => {
		const folders = this.folders.data ?? [];
		const team = this.teams.find(({ id }) => String(id) === this.#teamId);
		const name = `${team?.name ?? 'Team'} Meetings`;
		return folders.map((folder) => (folder.id === TEAM_MEETINGS ? { ...folder, name } : folder));
	});
	readonly folder = $derived(find(this.tree, this.#folder));
	readonly subfolder = $derived(find(this.folder?.children ?? [], this.#subfolder));
	/** What the page shows the meetings of */
	readonly view = $derived(this.subfolder ?? this.folder);
	/** The tree ends at the subfolders, which therefore show what lies deeper as well */
	readonly #parts = $derived(
		this.subfolder ? withSubfolders(this.subfolder) : this.folder ? [this.folder] : []
	);
	/** The meetings of the view as far as they are known; undefined until there is something to say */
	readonly meetings = $derived.by(() => {
		const lists = this.#parts.map(({ id }) => this.#found.get(id));
		const found = lists.flatMap((list) => list?.data ?? []);
		const isWhole = lists.every((list) => list?.data);
		return {
			data: found.length || isWhole ? found : undefined,
			error: lists.find((list) => list?.error)?.error
		};
	});
	readonly #meetings = $derived(this.meetings.data ?? []);
	readonly total = $derived(this.#meetings.length);
	readonly matching = $derived(filterFolderMeetings(this.#meetings, this.#search, this.#status));
	readonly shown = $derived(this.#showsAll ? this.matching : this.matching.slice(0, FIRST));

	constructor(requests = folderRequests) {
		this.#requests = requests;
	}

	get tab() {
		return this.#tab;
	}
	set tab(tab) {
		this.#tab = tab;
		this.#showsAll = false;
		this.loadMeetings();
	}
	get teamId() {
		return this.#teamId ?? null;
	}
	get search() {
		return this.#search;
	}
	set search(search) {
		this.#search = search;
		this.#showsAll = false;
	}
	get status() {
		return this.#status;
	}
	set status(status) {
		this.#status = status;
		this.#showsAll = false;
	}
	/** The folders of the tab */
	get folders() {
		return this.#trees[this.#tab];
	}
	get canCollapse() {
		return this.#showsAll && this.matching.length > FIRST;
	}

	/** The address names a team, or none for all. */
	showTeam(teamId: string | null) {
		if (teamId) this.tab = 'team';
		if (teamId === this.#teamId) return;
		this.#teamId = teamId;
		this.#folder = undefined;
		this.#subfolder = undefined;
		// Those of another team must not stand there meanwhile
		this.#trees.team.data = undefined;
		this.loadFolders();
	}

	loadFolders = (): void => {
		this.#found.clear();
		for (const tree of Object.values(this.#trees))
			void tree.load(this.teamId).then((isThere) => {
				if (isThere) this.loadMeetings();
				else if (tree.error) console.error('Error initializing meetings page:', tree.error);
			});
	};

	/** Fetches what the view lacks, or could not get before. */
	loadMeetings = (): void => {
		if (this.folders.data) this.#folder ??= this.tree[0];
		for (const { id } of this.#parts) {
			const known = this.#found.get(id);
			if (known?.data || known?.loading) continue;
			const { teamId } = this;
			const list = known ?? new Latest(() => this.#requests.fetchFolderMeetings(id, teamId));
			this.#found.set(id, list);
			void list.load();
		}
	};

	isExpanded = ({ id }: MeetingFolder) => this.#expanded.has(id);

	toggleFolder(folder: MeetingFolder) {
		if (!this.#expanded.delete(folder.id)) this.#expanded.add(folder.id);
		this.#choose(folder);
	}

	selectSubfolder(folder: MeetingFolder, name: string) {
		this.#choose(
			folder,
			folder.children.find((child) => child.name === name)
		);
	}

	clearFilters = () => {
		this.search = '';
		this.status = '';
	};

	expand = () => (this.#showsAll = true);
	collapse = () => (this.#showsAll = false);

	close = () => Object.values(this.#trees).forEach((tree) => tree.cancel());

	#choose(folder: Chosen, subfolder?: Chosen) {
		this.#folder = folder;
		this.#subfolder = subfolder;
		this.#showsAll = false;
		this.loadMeetings();
	}

	async #fetchTree(type: FolderType, teamId: string | null): Promise<MeetingFolder[]> {
		const found = await this.#requests.fetchFolders(type, type === 'team' ? teamId : undefined);
		if (!found.length && type === 'private')
			found.push(standIn(ALL_MEETINGS, 'All Meetings', 'private'));
		if (!found.length && teamId) found.push(standIn(TEAM_MEETINGS, '', 'team', Number(teamId)));
		return organizeFolders(found);
	}
}

export function folderFailure(error: unknown): string {
	if (error instanceof ApiError) return error.message;
	const reason = messageOf(error, '');
	return reason ? `${UNAVAILABLE} (${reason})` : UNAVAILABLE;
}
