/**
 * Lets a page's `load` answer with a request still under way, so that the page shows at once. What
 * it fails with is for the page; one that was only loaded ahead for a link never comes to that.
 */
export function underWay<Answer>(request: Promise<Answer>): Promise<Answer> {
	request.catch(() => {});
	return request;
}
