import { execFileSync, spawnSync } from 'node:child_process';

/** The browser for the journeys: the one that is named, else one on the path, else none. */
export function findChromium() {
	if (process.env.CHROMIUM) return process.env.CHROMIUM;
	for (const name of ['chromium', 'chromium-browser', 'google-chrome']) {
		const found = spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' });
		if (found.status === 0) return found.stdout.trim();
	}
}

export function ensureChromium() {
	if (findChromium()) return;
	/** @param {string} command @param {string[]} args */
	const run = (command, ...args) => execFileSync(command, args, { stdio: 'inherit' });
	const debian = spawnSync('sh', ['-c', 'command -v apt-get']).status === 0;
	if (debian && process.getuid?.() === 0) {
		run('apt-get', 'update', '-qq');
		run('apt-get', 'install', '-y', '-qq', 'chromium');
	} else {
		run('npx', 'playwright', 'install', 'chromium');
	}
}
