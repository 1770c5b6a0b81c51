const TAG = /<\/?([a-z][\w-]*)(?=[\s/>])[^<>]*>/gi;

const isElement = (name: string) =>
	!name.includes('-') && !(document.createElement(name) instanceof HTMLUnknownElement);

/** A browser takes "Signed by <Tenant>" for HTML and shows nothing of the name, which is to be read. */
export const withBracketedWords = (html: string): string =>
	html.replace(TAG, (tag, name: string) => (isElement(name) ? tag : tag.replace('<', '&lt;')));
