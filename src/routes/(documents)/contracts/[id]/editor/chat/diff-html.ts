import DOMPurify from 'dompurify';

const forbidden =
	'img svg math script style iframe object embed form input button textarea select option link meta base';

/** Makes the HTML of a change safe to show; of its attributes only the classes stay. */
export const sanitizeDiffHtml = (html: string | null | undefined): string =>
	DOMPurify.sanitize(html ?? '', {
		ALLOWED_ATTR: ['class'],
		ALLOW_DATA_ATTR: false,
		ALLOW_ARIA_ATTR: false,
		FORBID_TAGS: forbidden.split(' ')
	});
