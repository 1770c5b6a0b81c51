import type { DocumentFolder } from '#lib/documents/document.ts';

/** The levels that were visited, for back and forward. Null is the top level. */
export class FolderTrail {
	#visited = $state.raw<(number | null)[]>([null]);
	#at = $state(0);

	get current() {
		return this.#visited[this.#at]!;
	}

	visit(folder: number | null) {
		this.#visited = [...this.#visited.slice(0, this.#at + 1), folder];
		this.#at++;
	}

	/** Answers whether there was a level to go to. */
	step(by: -1 | 1): boolean {
		const to = this.#at + by;
		if (to < 0 || to >= this.#visited.length) return false;
		this.#at = to;
		return true;
	}
}

/** A folder with those around it, the outermost first. */
export function pathTo(id: number | null, folders: DocumentFolder[]): DocumentFolder[] {
	const path: DocumentFolder[] = [];
	for (let next = id; next !== null;) {
		const folder = folders.find((folder) => folder.id === next);
		if (!folder || path.includes(folder)) break;
		path.unshift(folder);
		next = folder.parent_id;
	}
	return path;
}
