// @vitest-environment node
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ReadableStream } from 'node:stream/web';
import { Hono } from 'hono';
import { afterAll, expect, test, vi } from 'vitest';
import * as v from 'valibot';
import { answerFile } from './answer-file.ts';
import { formOf, sentFile } from './form.ts';
import { later, newFile, readFile, resumeWork, Table, writeFile } from './store.ts';

const folder = mkdtempSync(join(tmpdir(), 'quillora-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Runs a script with the store on one file and answers what it printed. */
function run(script: string, file = 'data.sqlite') {
	const store = JSON.stringify(join(import.meta.dirname, 'store.ts'));
	const { stdout, stderr, status } = spawnSync(
		process.execPath,
		['--input-type=module', '-e', `const s = await import(${store}); ${script}`],
		{ env: { DATA_FILE: join(folder, file) }, encoding: 'utf8', timeout: 20_000 }
	);
	return { said: stdout.trim(), complaint: stderr, status };
}

test('rows, files and work that was interrupted are there after a kill', () => {
	const killed = run(`
		const notes = new s.Table('notes');
		const [note, gone] = ['a', 'b'].map((text) => notes.add({ text, file: s.keepFile(Buffer.from(text), '') }));
		const start = s.later('shout', () => {});
		s.resumeWork();
		[note, gone].forEach(({ id }) => void start(50, id));
		note.text = 'hello';
		notes.remove(gone.id);
		setTimeout(() => process.kill(process.pid, 'SIGKILL'), 10);
	`);
	expect(killed.status).toBe(null);
	const next = run(`
		const notes = new s.Table('notes', { tags: ['old'] });
		s.later('shout', (id) => { notes.get(id).text += '!'; });
		s.resumeWork();
		setTimeout(() => {
			const [note] = notes.list();
			console.log(note.text, note.tags, s.readFile(note.file).toString(), notes.add({}).id);
		}, 100);
	`);
	expect(next.said).toBe("hello! [ 'old' ] a 3");
	expect(next.complaint).toMatch(/"shout" failed/);
	const id = createHash('sha256').update('b').digest('hex');
	const removed = run(`s.readFile({ id: '${id}', size: 1 })`);
	expect(removed.complaint).toMatch(/lacks some of its bytes/);
});

test('a second process is told that the data is in use', () => {
	const inner = `import(${JSON.stringify(join(import.meta.dirname, 'store.ts'))})`;
	const { said } = run(`
		const { spawnSync } = await import('node:child_process');
		const { stderr, status } = spawnSync(process.execPath, ['-e', ${JSON.stringify(inner)}], { encoding: 'utf8' });
		console.log(status, stderr);
	`);
	expect(said).toMatch(/^1 \s*Quillora runs already with the data in .*data.sqlite/);
	expect(said).not.toMatch(/Error/);
});

test('what a row could not keep, or would not notice, throws at once', () => {
	const table = new Table<{ id: number; value: unknown }>('slips');
	const row = table.add({ value: { list: [1] } });
	expect(() => (row.value as { list: number[] }).list.push(2)).toThrow();
	for (const value of [new Map(), new Date(), { deep: [() => 1] }, row])
		expect(() => (row.value = value)).toThrow(TypeError);
	expect(row.value).toEqual({ list: [1] });
});

test('a failing job harms no other, and whoever waits hears of it', async () => {
	const log = vi.spyOn(console, 'error').mockImplementation(() => {});
	const start = later('halve', (number) => {
		if (number % 2) throw new Error('odd');
		return number / 2;
	});
	resumeWork();
	void start(0, 1);
	await expect(start(0, 3)).rejects.toThrow('odd');
	expect(await start(0, 4)).toBe(2);
	expect(log).toHaveBeenCalledTimes(2);
});

const bytes = (length: number, from = 0) =>
	Uint8Array.from({ length }, (_, i) => ((from + i) * 7 + ((from + i) >> 9)) % 251);

async function* arriving(all: Uint8Array, step: number, breakAt = Infinity) {
	for (let at = 0; at < all.length; at += step) {
		if (at >= breakAt) throw new Error('The line broke');
		yield all.subarray(at, at + step);
	}
}

test('a part of a file that broke off is sent again, and ranges are answered from it', async () => {
	const whole = bytes(3_000_000);
	const first = await writeFile(
		newFile('video/mp4'),
		0,
		arriving(whole.subarray(0, 1_600_000), 65_536)
	);
	const rest = whole.subarray(1_600_000);
	await expect(writeFile(first, first.size, arriving(rest, 50_000, 1_200_000))).rejects.toThrow();
	const file = await writeFile(first, first.size, arriving(rest, 70_001));
	const repeated = await writeFile(file, 1_500_000, arriving(whole.subarray(1_500_000), 30_000));
	expect(Buffer.compare(readFile(repeated), whole)).toBe(0);
	await expect(writeFile(file, file.size + 1, arriving(rest, 9))).rejects.toThrow(RangeError);

	const app = new Hono().get('/', (c) => answerFile(c, file));
	const last = whole.length - 1;
	for (const [range, status, from, to] of [
		[undefined, 200, 0, last],
		['bytes=0-', 206, 0, last],
		['bytes=1048570-1048580', 206, 1_048_570, 1_048_580],
		['bytes=2999990-9999999', 206, 2_999_990, last],
		['bytes=-5', 206, last - 4, last],
		['bytes=-', 200, 0, last],
		['bytes=3000000-', 416, 0, -1]
	] as const) {
		const answer = await app.request('/', { headers: range ? { Range: range } : {} });
		const body = await answer.bytes();
		expect([range, answer.status]).toEqual([range, status]);
		expect(Buffer.compare(body, whole.subarray(from, to + 1))).toBe(0);
		const named = { 200: null, 206: `bytes ${from}-${to}/3000000`, 416: 'bytes */3000000' };
		expect(answer.headers.get('Content-Range')).toBe(named[status]);
	}
	const head = await app.request('/', { method: 'HEAD' });
	expect([head.headers.get('Content-Length'), await head.text()]).toEqual(['3000000', '']);
});

test('a form is read while it arrives, wherever it is cut', async () => {
	const content = Buffer.concat([Buffer.from('\r\n--\r\n'), bytes(300), Buffer.from('\r\n')]);
	const sent = new FormData();
	sent.set('title', 'Käse\r\n"now"');
	sent.set('file', new File([content], 'a "b" ü.bin', { type: 'audio/webm' }));
	const request = new Request('http://local', { method: 'POST', body: sent });
	const headers = { 'Content-Type': request.headers.get('Content-Type')! };
	const body = await request.bytes();
	const schema = v.object({ title: v.string(), file: sentFile('No file') });
	const app = new Hono().post('/', async (c) => {
		const { title, file } = await formOf(c, schema);
		const isWhole = Buffer.compare(readFile(file), content) === 0;
		return c.json({ title, name: file.name, type: file.type, isWhole });
	});
	app.onError((error, c) => c.text(error.message));
	const send = (all: Uint8Array, step: number) =>
		app.request('/', {
			method: 'POST',
			headers,
			body: ReadableStream.from(arriving(all, step)),
			duplex: 'half'
		} as unknown as RequestInit);
	for (const step of [1, 7, 64, 10_000])
		expect(await (await send(body, step)).json()).toEqual({
			title: 'Käse\r\n"now"',
			name: 'a "b" ü.bin',
			type: 'audio/webm',
			isWhole: true
		});
	expect(await (await send(body.subarray(0, -60), 64)).text()).toBe('The form is incomplete');
});
