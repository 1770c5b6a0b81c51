/** A text of the backend in one line, also where its line breaks were escaped. */
export const cleanText = (text: string | null | undefined) =>
	(text ?? '').replace(/(\\n|\s)+/g, ' ').trim();
