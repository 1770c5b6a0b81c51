import mammoth from 'mammoth';
import TurndownService from 'turndown';
import { extractText } from 'unpdf';

const markdown = new TurndownService({
	headingStyle: 'atx',
	bulletListMarker: '-',
	codeBlockStyle: 'fenced'
}).remove(['script', 'style', 'title']);

type Reader = (bytes: Uint8Array) => string | Promise<string>;

const decode: Reader = (bytes) => new TextDecoder().decode(bytes);

const plainReaders: Record<string, Reader> = { txt: decode, csv: decode, json: decode };

const markdownReaders: Record<string, Reader> = {
	md: decode,
	markdown: decode,
	html: async (bytes) => markdown.turndown(await decode(bytes)),
	htm: async (bytes) => markdown.turndown(await decode(bytes)),
	pdf: async (bytes) => (await extractText(new Uint8Array(bytes))).text.join('\n\n'),
	docx: async (bytes) => {
		const { value } = await mammoth.convertToHtml({ buffer: Buffer.from(bytes) });
		return markdown.turndown(value);
	}
};

export const unreadable = (name: string) => `No text could be read from the file “${name}”.`;

/** What stands in a file, by the ending of its name; nothing when no text can be read from it. */
export async function textIn(
	name: string,
	bytes: Uint8Array
): Promise<{ text: string; isPlain: boolean } | undefined> {
	const ending = /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';
	const isPlain = Object.hasOwn(plainReaders, ending);
	const read = isPlain ? plainReaders[ending] : markdownReaders[ending];
	if (!read || /^fail/i.test(name)) return;
	try {
		const text = await read(bytes);
		if (text.trim()) return { text, isPlain };
	} catch (error) {
		console.error(`"${name}" could not be read:`, error);
	}
}
