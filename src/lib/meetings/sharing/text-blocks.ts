export type TextRun = { text: string; bold?: boolean; italics?: boolean };

/** A piece of text that begins on a line of its own. */
export type TextBlock = {
	runs: TextRun[];
	/** 1 to 6 for a heading */
	level?: number;
	/** How deep it lies in lists */
	indent: number;
	/** Stands before an item of a list */
	marker?: string;
};

const SPACE: TextRun = { text: ' ' };

type Place = Omit<TextBlock, 'runs' | 'marker'> & Omit<TextRun, 'text'>;

const BLOCKS = /^(ADDRESS|ARTICLE|BLOCKQUOTE|DIV|DL|DT|DD|H[1-6]|LI|OL|P|PRE|SECTION|TABLE|TR|UL)$/;

/** A row of a table is one line, whatever its cells hold. */
function runsOf(cell: Element): TextRun[] {
	const lines = textBlocks(cell.innerHTML).flatMap((block) => [...(block?.runs ?? []), SPACE]);
	const runs = cell.tagName === 'TH' ? lines.map((run) => ({ ...run, bold: true })) : lines;
	return [...runs, SPACE, SPACE];
}

/** The text of an HTML document, line by line; null stands for a rule across the page. */
export function textBlocks(html: string): (TextBlock | null)[] {
	const blocks: (TextBlock | null)[] = [];
	let current: TextBlock | undefined;
	let marker: string | undefined;

	function add(text: string, { level, indent, bold, italics }: Place) {
		for (const [at, line] of text.split('\n').entries()) {
			if (at) current = undefined;
			if (!line.trim() && !current) continue;
			if (!current) {
				blocks.push((current = { runs: [], level, indent, marker }));
				marker = undefined;
			}
			current.runs.push({ text: line, bold, italics });
		}
	}

	function walk(node: Node, place: Place) {
		if (node.nodeType === Node.TEXT_NODE) return add(node.textContent!, place);
		if (!(node instanceof Element)) return;
		const name = node.tagName;
		const isBlock = BLOCKS.test(name);
		if (isBlock || name === 'BR' || name === 'HR') current = undefined;
		if (name === 'HR') blocks.push(null);
		if (name === 'TR') {
			const runs = [...node.children].flatMap(runsOf);
			if (runs.some(({ text }) => text.trim())) blocks.push({ runs, indent: place.indent });
			return;
		}
		const inner = { ...place };
		if (/^H[1-6]$/.test(name)) inner.level = Number(name[1]);
		if (name === 'B' || name === 'STRONG') inner.bold = true;
		if (name === 'I' || name === 'EM') inner.italics = true;
		if (name === 'UL' || name === 'OL') inner.indent++;
		if (name === 'LI') {
			const list = node.parentElement;
			marker = list?.tagName === 'OL' ? `${[...list.children].indexOf(node) + 1}.` : '•';
		}
		for (const child of node.childNodes) walk(child, inner);
		if (isBlock) current = undefined;
	}
	walk(new DOMParser().parseFromString(html, 'text/html').body, { indent: 0 });
	return blocks;
}
