import { flushSync, mount, unmount } from 'svelte';
import { expect, test, vi } from 'vitest';
import ReportLine from './ReportLine.svelte';
import { StepReport } from './step-report.svelte.ts';

test('each message stays for its own time, or until it is put away', async () => {
	vi.useFakeTimers();
	const report = new StepReport(Infinity);
	const line = mount(ReportLine, { target: document.body, props: { report, dismissible: true } });
	const text = () => (flushSync(), document.body.textContent.trim());
	const dismiss = () => document.querySelector('button')!.click();

	report.succeed('Copied', 2000);
	expect(text()).toBe('Copied');
	vi.advanceTimersByTime(2000);
	expect(text()).toBe('');

	report.succeed('Saved');
	vi.advanceTimersByTime(2 ** 31);
	expect(text()).toBe('Saved');
	dismiss();
	expect(text()).toBe('');

	report.fail('Could not delete it.');
	expect(text()).toContain('Could not delete it.');
	dismiss();
	expect(text()).toBe('');
	await unmount(line);
	vi.useRealTimers();
});
