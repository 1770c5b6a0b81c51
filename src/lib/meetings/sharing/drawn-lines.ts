const SCALE = 2.5;
const LINE_HEIGHT = 1.35;

/** Breaks a text between words, and within those that are wider than a line. */
function wrap(text: string, fits: (line: string) => boolean): string[] {
	const pieces = (granularity: 'word' | 'grapheme', of: string) =>
		[...new Intl.Segmenter(undefined, { granularity }).segment(of)].map(({ segment }) => segment);
	const lines = [''];
	const add = (piece: string) => {
		const longer = lines.at(-1)! + piece;
		if (fits(longer.trimEnd()) || longer === piece) lines[lines.length - 1] = longer;
		else lines.push(piece.trimStart());
	};
	for (const word of pieces('word', text))
		if (fits(word)) add(word);
		else pieces('grapheme', word).forEach(add);
	return lines;
}

/** Draws a text that the document's font has no letters for; the browser finds some for any language. */
export function drawLines(text: string, width: number, fontSize: number, bold: boolean) {
	const canvas = document.createElement('canvas');
	const context = canvas.getContext('2d', { alpha: false })!;
	const isRtl = /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}]/u.test(text);
	const prepare = () => {
		context.font = `${bold ? 600 : 400} ${fontSize * SCALE}px system-ui, sans-serif`;
		context.direction = isRtl ? 'rtl' : 'ltr';
		context.textBaseline = 'middle';
	};
	prepare();
	const lines = wrap(text, (line) => context.measureText(line).width <= width * SCALE);
	canvas.width = width * SCALE;
	canvas.height = fontSize * LINE_HEIGHT * SCALE;
	// The new size has reset everything
	prepare();
	return lines.map((line) => {
		context.fillStyle = '#fff';
		context.fillRect(0, 0, canvas.width, canvas.height);
		context.fillStyle = '#000';
		context.fillText(line, isRtl ? canvas.width : 0, canvas.height / 2);
		return { image: canvas.toDataURL('image/jpeg', 0.9), width };
	});
}
