import { readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { serve } from '@hono/node-server';
import { backend, NOT_MINE } from './app.ts';
import { mediaServer } from './calls/media.ts';
import { whereDataLies } from './database.ts';
import { howToSignIn } from './world.ts';

const root = join(import.meta.dirname, '../build');
const port = Number(process.env.PORT || 4173);

const types: Record<string, string> = {
	'.css': 'text/css',
	'.html': 'text/html; charset=utf-8',
	'.js': 'text/javascript',
	'.json': 'application/json',
	'.png': 'image/png',
	'.svg': 'image/svg+xml',
	'.webmanifest': 'application/manifest+json',
	'.webp': 'image/webp',
	'.woff2': 'font/woff2'
};

/** The built files as a static host serves them, the app's page for every other address. */
async function staticFile(path: string): Promise<Response> {
	const hashed = path.startsWith('/_app/immutable/');
	const name = path === '/' ? 'index.html' : path;
	const body = await readFile(join(root, name)).catch(() => null);
	if (!body && path.startsWith('/_app/')) return new Response('Not Found', { status: 404 });
	return new Response(body ?? (await readFile(join(root, 'index.html'))), {
		headers: {
			'Content-Type':
				types[extname(body ? name : '.html') || '.html'] ?? 'application/octet-stream',
			'Cache-Control': hashed ? 'public, max-age=31536000, immutable' : 'no-cache'
		}
	});
}

const server = serve({
	port,
	hostname: '127.0.0.1',
	async fetch(request) {
		const answer = await backend.fetch(request);
		const isRead = request.method === 'GET' || request.method === 'HEAD';
		if (!answer.headers.has(NOT_MINE) || !isRead) return answer;
		return staticFile(new URL(request.url).pathname);
	}
});

server.on('upgrade', (request, socket, head) => mediaServer.upgrade(request, socket, head));
server.on('listening', () =>
	console.log(`
  Quillora runs at  http://localhost:${port}

  ${howToSignIn}
  ${whereDataLies}
`)
);
server.on('error', (error: NodeJS.ErrnoException) => {
	console.error(
		error.code === 'EADDRINUSE'
			? `Port ${port} is taken. Choose another: PORT=4200 npm start`
			: error.message
	);
	process.exit(1);
});
