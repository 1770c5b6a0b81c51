// Runs on any Node from 20 on; what it starts runs on the newer one that the project brings along.
import { spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { ensureChromium } from './chromium.js';

const root = join(import.meta.dirname, '..');
process.chdir(root);
// The local backend stands for the video service
process.env.MEETING_HOST ||= '/local/room';
process.env.PATH = join(root, 'node_modules', '.bin') + delimiter + process.env.PATH;

function run(command, ...args) {
	const { status } = spawnSync(command, args, { stdio: 'inherit' });
	if (status !== 0) process.exit(status ?? 1);
}

function ensureInstalled() {
	const lock = createHash('sha256').update(readFileSync('package-lock.json')).digest('hex');
	const mark = 'node_modules/.installed-lock';
	if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return;
	run('npm', 'ci', '--no-audit', '--no-fund', '--loglevel=error');
	writeFileSync(mark, lock);
}

/** Runs a check quietly and prints what it said once it has ended. */
function check(name, ...script) {
	return new Promise((resolve) => {
		const output = [];
		const child = spawn('npm', ['run', '--silent', ...script], {
			stdio: ['ignore', 'pipe', 'pipe']
		});
		child.stdout.on('data', (chunk) => output.push(chunk));
		child.stderr.on('data', (chunk) => output.push(chunk));
		child.on('close', (status) => {
			console.log(`\n${status === 0 ? '✓' : '✗'} ${name}`);
			process.stdout.write(Buffer.concat(output));
			resolve(status === 0);
		});
	});
}

async function test() {
	ensureChromium();
	run('svelte-kit', 'sync');
	const types = check('Types', 'check');
	// Not at once: both write the framework's types
	const build = types.then(() => check('Build', 'build', '--', '--logLevel', 'warn'));
	const quick = await Promise.all([
		check('Format and lint', 'lint'),
		types,
		build,
		check('Unit tests', 'unit')
	]);
	const env = { ...process.env, E2E_BUILT: 'true' };
	const journeys =
		(await build) && spawnSync('npm', ['run', '--silent', 'e2e'], { stdio: 'inherit', env });
	const passed = quick.every(Boolean) && journeys.status === 0;
	console.log(passed ? '\nAll tests passed.' : '\nSome tests failed.');
	process.exit(passed ? 0 : 1);
}

/** Tests have none, so that they begin and end with nothing. */
const keepData = () => (process.env.DATA_FILE ||= join('.data', 'quillora.sqlite'));

const tasks = {
	start() {
		keepData();
		run('vite', 'build', '--logLevel', 'warn');
		run('node', 'local-backend/serve.ts');
	},
	dev() {
		keepData();
		const port = (process.env.PORT ||= '4173');
		run('vite', 'dev', '--host', '127.0.0.1', '--port', port, '--strictPort');
	},
	test
};

ensureInstalled();
await tasks[process.argv[2]]();
