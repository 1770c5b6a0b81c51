import { flushSync, mount, unmount, type ComponentProps } from 'svelte';
import { afterEach, expect, test, vi } from 'vitest';
import { normalizeMeetingInsights } from '../insights.ts';
import * as workRequests from './derived-work-requests.ts';
import { DerivedWork } from './derived-work.svelte.ts';
import MeetingCard from './MeetingCard.svelte';
import MeetingDerivedWorkPopover from './MeetingDerivedWorkPopover.svelte';

let shown: object | undefined;
afterEach(async () => {
	await unmount(shown!);
	vi.unstubAllGlobals();
});

const textOf = (element: Element) => element.textContent!.replace(/\s+/g, ' ').trim();

function cardWith(props: ComponentProps<typeof MeetingCard>) {
	shown = mount(MeetingCard, { target: document.body, props });
	flushSync();
	return document.querySelector('article')!;
}

test.each([
	[{ status: 'Completed ' }, 'Open Sync Sync No date Ready'],
	[{ status: 'archived' }, 'Open Sync Sync No date Not ready yet'],
	[{ date: 'Today', durationSeconds: 0 }, 'Open Sync Sync Today • 0:00 Not ready yet'],
	[{ durationSeconds: 59.6 }, 'Open Sync Sync No date • 1:00 Not ready yet'],
	[{ durationSeconds: 7265 }, 'Open Sync Sync No date • 121:05 Not ready yet'],
	[{ description: '  ' }, 'Open Sync Sync No date Not ready yet'],
	[{ description: ' About ' }, 'Open Sync Sync No date • About Not ready yet'],
	[{ is_unread: true }, 'Open Sync Sync New No date Not ready yet'],
	[{ tags: { a: null, b: ['x'] } }, 'Open Sync Sync b x No date Not ready yet'],
	[{ tags: { a: ['x', 'y'], b: ['z'] } }, 'Open Sync Sync a x +2 No date Not ready yet']
])('%j reads %s', (props, text) => expect(textOf(cardWith({ name: 'Sync', ...props }))).toBe(text));

const topics = ['Menus', 'Paper', 'Prices'];

test.each([
	[{ topics }, ['Menus', 'Paper', '+1 topics']],
	[{ highlights: [{ outcome: 'Agreed', title: 'x' }] }, ['Outcome: Agreed']],
	[{ highlights: [{ title: 'Budget' }] }, ['Highlight: Budget']],
	[{ counts: { impact_proposals: 1, unreviewed: 1 } }, ['1 impact', '1 to review']],
	[{ counts: { impact_proposals: 2 } }, ['2 impacts']],
	[{ counts: { unreviewed: 2 } }, []]
])('insights %j read %j', (insights, texts) => {
	const impactPreview = normalizeMeetingInsights(insights, 5);
	const chips = cardWith({ meetingId: 5, impactPreview }).querySelectorAll('li');
	expect([...chips].map(textOf)).toEqual(texts);
});

test('what came of a meeting is asked for once somebody looks', async () => {
	const asked = vi.fn(() => new Promise<Response>(() => {}));
	vi.stubGlobal('fetch', asked);
	const card = cardWith({ meetingId: 5 });
	expect(textOf(card)).not.toContain('Loading');
	const toggle = card.querySelector<HTMLElement>('[aria-controls=meeting-derived-5]')!;
	const isOpen = () => toggle.ariaExpanded ?? toggle.getAttribute('aria-expanded');
	toggle.click();
	flushSync();
	expect(isOpen()).toBe('true');
	card.dispatchEvent(new PointerEvent('pointerenter'));
	expect(textOf(card)).toContain('Loading related work…');
	await expect.poll(() => asked.mock.calls.length).toBe(1);
	window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
	flushSync();
	expect(isOpen()).toBe('false');
});

const task = (id: number) => ({ id, title: `Task ${id}` });
const item = (id: number) => ({ id, title: `Item ${id}`, href: '/' });

async function workOf(
	found: workRequests.MeetingDerivedWork,
	requests: Partial<typeof workRequests> = {}
) {
	const fetchDerivedWork = vi.fn(async () => found);
	const work = new DerivedWork(5, { ...workRequests, fetchDerivedWork, ...requests });
	await work.load();
	shown = mount(MeetingDerivedWorkPopover, { target: document.body, props: { work } });
	return { work, fetchDerivedWork };
}

test('a popover lists the first of each kind', async () => {
	const { work, fetchDerivedWork } = await workOf({
		total_count: 12,
		tasks: [1, 2, 3, 4, 5, 6, 7].map(task),
		contracts: [1, 2, 3, 4, 5].map(item),
		decisions: []
	});
	const text = textOf(document.body);
	expect(text).toContain('Task 5');
	expect(text).not.toContain('Task 6');
	expect(text).toMatch(/Contracts Item 1 Item 2 Item 3$/);
	await work.load();
	expect(fetchDerivedWork).toHaveBeenCalledOnce();
});

test('a failed load is tried again, a refused step says so under the lists', async () => {
	const fetchDerivedWork = vi
		.fn<typeof workRequests.fetchDerivedWork>()
		.mockRejectedValueOnce(new Error('Unable to load related work (500)'))
		.mockResolvedValue({ total_count: 1, tasks: [task(1)] });
	const { work } = await workOf(
		{ total_count: 0 },
		{
			fetchDerivedWork,
			startAgent: async () => ({}),
			deleteTask: vi
				.fn<typeof workRequests.deleteTask>()
				.mockRejectedValueOnce(new Error('Delete failed (403)'))
				.mockResolvedValue({})
		}
	);
	expect(textOf(document.body)).toContain('Unable to load related work (500). Retry');
	await work.load();
	await work.deleteTask(task(1));
	flushSync();
	expect(textOf(document.body)).toMatch(/Task 1 Start AI Delete Delete failed \(403\)$/);
	await work.startAgent(task(1));
	flushSync();
	expect(textOf(document.body)).toMatch(/Task 1 Run AI again Delete AI started$/);
	await work.deleteTask(task(1));
	flushSync();
	expect(textOf(document.body)).toContain('Nothing has been created from this meeting yet.');
});
