const colours = ['#a78bfa', '#38bdf8', '#34d399', '#fbbf24', '#fb7185', '#c084fc'];

/** The same for the same text, in the transcript as beside the cameras. */
export function speakerColour(text: string): string {
	let hash = 0;
	for (let at = 0; at < text.length; at++) hash = (hash * 31 + text.charCodeAt(at)) | 0;
	return colours[Math.abs(hash) % colours.length]!;
}

export function initialsOf(name: string): string {
	const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
	return words.map((word) => [...word][0]!.toUpperCase()).join('') || '?';
}
