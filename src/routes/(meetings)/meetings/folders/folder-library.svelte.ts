import { SvelteSet } from 'svelte/reactivity';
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
	type MeetingFolderRecord
} from './folder.ts';
import * as folderRequests from './requests.ts';

const FIRST = 8;
const AT_ONCE = 6;
const UNAVAILABLE = 'Backend unavailable. Please try again later.';

type Trees = Record<FolderType, MeetingFolder[]>;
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
	#trees = new Latest((teamId: string | null) => this.#fetchTrees(teamId));

	readonly tree = $derived.by(() => {
		const folders = this.#trees.data?.[this.#tab] ?? [];
		const team = this.teams.find(({ id }) => String(id) === this.#teamId);
		const name = `${team?.name ?? 'Team'} Meetings`;
		return folders.map((folder) => (folder.id === TEAM_MEETINGS ? { ...folder, name } : folder));
	});
	readonly folder = $derived(find(this.tree, this.#folder));
	readonly subfolder = $derived(find(this.folder?.children ?? [], this.#subfolder));
	/** What the page shows the meetings of */
	readonly view = $derived(this.subfolder ?? this.folder);
	/** The tree ends at the subfolders, which therefore show what lies deeper as well */
	readonly #meetings = $derived(
		this.subfolder
			? withSubfolders(this.subfolder).flatMap(({ meetings }) => meetings)
			: (this.folder?.meetings ?? [])
	);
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
	get isLoading() {
		return this.#trees.loading;
	}
	get error(): string {
		const { error } = this.#trees;
		if (!error) return '';
		if (error instanceof ApiError) return error.message;
		const reason = messageOf(error, '');
		return reason ? `${UNAVAILABLE} (${reason})` : UNAVAILABLE;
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
		void this.loadFolders();
	}

	loadFolders = async (): Promise<void> => {
		if (await this.#trees.load(this.teamId)) this.#folder ??= this.tree[0];
		else if (this.#trees.error)
			console.error('Error initializing meetings page:', this.#trees.error);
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

	close = () => this.#trees.cancel();

	#choose(folder: Chosen, subfolder?: Chosen) {
		this.#folder = folder;
		this.#subfolder = subfolder;
		this.#showsAll = false;
	}

	async #fetchTrees(teamId: string | null): Promise<Trees> {
		const found = await this.#requests.fetchFolderCollections(teamId);
		if (!found.private.length) found.private = [standIn(ALL_MEETINGS, 'All Meetings', 'private')];
		if (!found.team.length && teamId)
			found.team = [standIn(TEAM_MEETINGS, '', 'team', Number(teamId))];
		const trees = { private: organizeFolders(found.private), team: organizeFolders(found.team) };

		const waiting = [...trees.private, ...trees.team].flatMap(withSubfolders).values();
		const fetchWaiting = async () => {
			for (const folder of waiting)
				folder.meetings = await this.#requests.fetchFolderMeetings(folder.id, teamId);
		};
		await Promise.all(Array.from({ length: AT_ONCE }, fetchWaiting));
		return trees;
	}
}
