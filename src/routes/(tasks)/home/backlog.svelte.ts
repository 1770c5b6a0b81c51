import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { local } from '#lib/storage.ts';
import type { BacklogCategory, TaskDashboard } from '#lib/tasks/dashboard.ts';
import type { DashboardItem } from './dashboard-item.ts';

const categories: BacklogCategory[] = ['flagged', 'future', 'stale'];

export type BacklogChip = 'all' | BacklogCategory;

const DAY_MS = 24 * 3600_000;

type Counts = NonNullable<TaskDashboard['backlog_counts']>;

/** When each task that was put aside comes back, by its id */
type Aside = Record<number, number>;

/** What waits for its turn. Whatever is put aside leaves the list for some days, on this device. */
export class Backlog {
	chip = $state<BacklogChip>('all');
	#aside = $state.raw<Aside>({});
	#key = `ql.home.aside.${authStore.userId}`;
	#items: DashboardItem[];
	#counts: Counts;

	readonly #waiting = $derived.by(() => this.#items.filter(({ id }) => !this.#aside[id]));
	readonly shown = $derived.by(() =>
		this.#waiting.filter(({ badge }) => this.chip === 'all' || badge === this.chip)
	);
	readonly chips = $derived.by(() => [
		{ value: 'all' as const, label: 'All' },
		...categories.map((value) => ({ value, label: this.#label(value) }))
	]);

	constructor(items: DashboardItem[], counts: Counts) {
		this.#items = items;
		this.#counts = counts;
		this.#aside = this.#stored();
	}

	putAside(id: number, days: number) {
		// Another tab may have put something aside since
		this.#aside = { ...this.#stored(), [id]: Date.now() + days * DAY_MS };
		local.set(this.#key, JSON.stringify(this.#aside));
	}

	#stored(): Aside {
		const entries = Object.entries((local.getJson(this.#key) as Aside | null) ?? {});
		return Object.fromEntries(entries.filter(([, until]) => until > Date.now()));
	}

	#label(category: BacklogCategory): string {
		const name = category.charAt(0).toUpperCase() + category.slice(1);
		const ofCategory = (items: DashboardItem[]) =>
			items.filter(({ badge }) => badge === category).length;
		const aside = ofCategory(this.#items) - ofCategory(this.#waiting);
		const count = (this.#counts[category] ?? 0) - aside;
		return count > 0 ? `${name} ${count}` : name;
	}
}
