import { getRequestListener } from '@hono/node-server';
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import type { Plugin } from 'vite';

/** Lets the development server answer for the backend too, so that both share one origin. */
export function localBackend(): Plugin {
	return {
		name: 'local-backend',
		apply: 'serve',
		async configureServer(server) {
			if (process.env.VITEST) return;
			const { backend, NOT_MINE } = await import('./app.ts');
			const { mediaServer } = await import('./calls/media.ts');
			const { howToSignIn } = await import('./world.ts');
			const { whereDataLies } = await import('./database.ts');
			server.httpServer?.on('upgrade', (request, socket, head: Buffer) =>
				mediaServer.upgrade(request, socket, head)
			);
			server.httpServer?.once('listening', () =>
				server.config.logger.info(`\n  ${howToSignIn}\n  ${whereDataLies}`)
			);
			server.middlewares.use((request, response, next) => {
				const answer = getRequestListener(async (asked) => {
					const answer = await backend.fetch(asked);
					if (!answer.headers.has(NOT_MINE)) return answer;
					next();
					return RESPONSE_ALREADY_SENT;
				});
				void answer(request, response);
			});
		}
	};
}
