/** In a batch each meeting keeps a name of its own: the chosen title and that of its file. */
export function buildFileTitle(chosen: string, fileName: string, fileCount: number): string {
	const title = chosen.trim();
	if (!title) return fileName;
	if (fileCount === 1) return title;
	const baseName = fileName.replace(/\.[^./]+$/, '').trim();
	return baseName ? `${title} - ${baseName}` : `${title} ${fileCount}`;
}

const distinct = (texts: string[]) => [
	...new Set(texts.map((text) => text.trim()).filter(Boolean))
];

export const parseSharedLabels = (text: string) => distinct(text.split(/[|,\n]/));

/** The tags without the labels, which can be changed after the tags were chosen. */
export const cleanMeetingTags = ({ labels: _, ...tags }: Record<string, string[]>) =>
	Object.fromEntries(
		Object.entries(tags)
			.map(([type, values]) => [type, distinct(values)] as const)
			.filter(([, values]) => values.length)
	);
