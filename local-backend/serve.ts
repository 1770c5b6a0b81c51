import { join } from 'node:path';
import { serve } from '@hono/node-server';
import { backend, NOT_MINE } from './app.ts';
import { mediaServer } from './calls/media.ts';
import { whereDataLies } from './database.ts';
import { staticFiles } from './static-files.ts';
import { howToSignIn } from './world.ts';

const files = staticFiles(join(import.meta.dirname, '../build'));
const port = Number(process.env.PORT || 4173);

const server = serve({
	port,
	hostname: '127.0.0.1',
	async fetch(request) {
		const answer = await backend.fetch(request);
		const isRead = request.method === 'GET' || request.method === 'HEAD';
		if (!answer.headers.has(NOT_MINE) || !isRead) return answer;
		return files.fetch(request);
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
