import { SvelteSet } from 'svelte/reactivity';
import type { SampleFolder } from './sample-team.ts';
import { ShortList } from './short-list.svelte.ts';

/** The folders, and which of them the page shows. */
export class SampleFolders {
	readonly all: SampleFolder[];
	readonly expanded = new SvelteSet<string>();
	active = $state('');
	activeSubfolder = $state('');
	readonly #folder = $derived.by(() => this.all.find(({ name }) => name === this.active));
	readonly shown = $derived(
		this.#folder?.children.find(({ name }) => name === this.activeSubfolder) ?? this.#folder
	);
	readonly meetings = new ShortList(6, () => this.shown?.meetings ?? []);

	constructor(all: SampleFolder[]) {
		this.all = all;
		this.active = all[1]?.name ?? '';
	}

	toggle = (name: string) => {
		if (!this.expanded.delete(name)) this.expanded.add(name);
		this.#choose(name);
	};

	selectSubfolder = (name: string, folder: string) => this.#choose(folder, name);

	#choose(folder: string, subfolder = '') {
		this.active = folder;
		this.activeSubfolder = subfolder;
		this.meetings.collapse();
	}
}
