import { serveStatic } from '@hono/node-server/serve-static';
import { Hono } from 'hono';
import { etag } from 'hono/etag';

/** A folder of built files as a static host serves it, the app's page for every other address. */
export function staticFiles(root: string): Hono {
	const host = new Hono();
	host.use(etag(), async (c, next) => {
		await next();
		const lasts = c.res.ok && c.req.path.startsWith('/_app/immutable/');
		c.header('Cache-Control', lasts ? 'public, max-age=31536000, immutable' : 'no-cache');
		// Also for the plain file, or a cache would hand it to everybody
		c.header('Vary', 'Accept-Encoding');
	});
	// The build writes compressed copies beside the plain files
	host.use(serveStatic({ root, precompressed: true }));
	host.use(
		serveStatic({ root, precompressed: true, rewriteRequestPath: (path) => `${path}.html` })
	);
	host.all('/_app/*', (c) => c.notFound());
	host.use(serveStatic({ root, path: 'index.html', precompressed: true }));
	return host;
}
