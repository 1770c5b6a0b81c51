import { createRawSnippet, flushSync, mount, unmount, type Component } from 'svelte';
import { afterEach, expect, test, vi } from 'vitest';
import ConfirmDialog from './ConfirmDialog.svelte';
import InlineError from '../messages/InlineError.svelte';
import Modal from './Modal.svelte';
import ModalHost from './ModalHost.svelte';
import { closeModal, modalStore, openModal } from './modal.svelte.ts';
import SelectMenu from '../forms/SelectMenu.svelte';

// The test's document can't cancel an animation
vi.mock('svelte/transition', () => ({ fade: () => ({}) }));

const mounted: object[] = [];

function show<Props extends Record<string, unknown>>(
	component: Component<Props>,
	props: Props,
	target: Element = document.body
) {
	mounted.push(mount(component, { target, props }));
	flushSync();
}

afterEach(async () => {
	for (const component of mounted.splice(0)) await unmount(component);
	document.body.innerHTML = '';
});

const html = (source: string) => createRawSnippet(() => ({ render: () => source }));
const nextTurn = () => new Promise((resolve) => setTimeout(resolve));
const focused = () => document.activeElement?.textContent?.trim();

function press(key: string) {
	const target = document.activeElement ?? document.body;
	target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
	flushSync();
}

test('a dialog takes the focus to its first usable action and gives it back', async () => {
	document.body.innerHTML = '<button>Opener</button>';
	document.querySelector('button')!.focus();
	show(Modal, {
		title: 'Split',
		open: true,
		onclose: () => {},
		footer: html('<div><button disabled>Off</button><button>Cancel</button></div>')
	});
	await nextTurn();
	expect(focused()).toBe('Cancel');
	await unmount(mounted.pop()!);
	expect(focused()).toBe('Opener');
});

test('Escape asks the top-most dialog alone to close', async () => {
	const lower = vi.fn();
	const upper = vi.fn();
	show(Modal, { title: 'Lower', open: true, onclose: lower });
	show(Modal, { title: 'Upper', open: true, onclose: upper });
	await nextTurn();
	press('Escape');
	expect([lower.mock.calls.length, upper.mock.calls.length]).toEqual([0, 1]);
	expect(document.querySelectorAll('[role=dialog]')).toHaveLength(2);

	await unmount(mounted.pop()!);
	press('Escape');
	expect(lower).toHaveBeenCalledOnce();
});

test('a confirmation that fails stays open with its error, and can’t be closed while it runs', async () => {
	const onclose = vi.fn();
	let refuse = (_: Error) => {};
	show(ConfirmDialog, {
		title: 'Delete?',
		open: true,
		confirmLabel: 'Delete',
		onclose,
		onconfirm: () => new Promise<void>((_, reject) => (refuse = reject))
	});
	[...document.querySelectorAll('button')].at(-1)!.click();
	flushSync();
	press('Escape');
	refuse(new Error('Couldn’t delete it.'));
	await nextTurn();
	expect(document.querySelector('[role=alert]')?.textContent).toContain('Couldn’t delete it.');
	expect(onclose).not.toHaveBeenCalled();
	press('Escape');
	expect(onclose).toHaveBeenCalledOnce();
});

test('a late answer touches nothing of the next question', async () => {
	const answers: (() => void)[] = [];
	const props = $state({
		title: 'Delete?',
		open: true,
		confirmLabel: 'Delete',
		leavable: true,
		onclose: () => void (props.open = false),
		onconfirm: () => new Promise<void>((resolve) => answers.push(resolve))
	});
	show(ConfirmDialog, props);
	const buttons = () => [...document.querySelectorAll('button')];
	buttons().at(-1)!.click();
	flushSync();
	buttons().at(-2)!.click();
	flushSync();
	expect(props.open).toBe(false);
	props.open = true;
	flushSync();
	buttons().at(-1)!.click();
	answers[0]!();
	await nextTurn();
	expect(props.open).toBe(true);
	answers[1]!();
	await nextTurn();
	expect(props.open).toBe(false);
});

test('the hosted dialog is replaced without a word and closes once', () => {
	show(ModalHost, {});
	const first = vi.fn();
	const second = vi.fn(() => expect(modalStore.isOpen).toBe(true));
	openModal(InlineError, { message: 'First' }, first);
	openModal(InlineError, { message: 'Second' }, second);
	flushSync();
	expect(document.querySelector('[role=dialog]')?.textContent).toContain('Second');
	press('Escape');
	press('Escape');
	closeModal();
	expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
	expect(modalStore.isOpen).toBe(false);
});

test('a select menu is walked by keyboard and keeps Escape from the dialog around it', async () => {
	const onselect = vi.fn();
	const onclose = vi.fn();
	show(Modal, { title: 'Around', open: true, onclose });
	await nextTurn();
	const items = ['New', 'Old', 'Title'].map((label) => ({ value: label.toLowerCase(), label }));
	const dialog = document.querySelector('[role=dialog]')!;
	show(SelectMenu, { label: 'Sort', value: 'gone', items, onselect }, dialog);
	dialog.append(document.createElement('input'));
	const button = document.querySelector<HTMLElement>('[aria-haspopup=menu]')!;
	expect(button.textContent).toContain('gone');

	button.focus();
	press('ArrowDown');
	await nextTurn();
	expect(focused()).toBe('New');
	press('ArrowUp');
	expect(focused()).toBe('Title');
	press('ArrowDown');
	expect(focused()).toBe('New');
	press('End');
	expect(focused()).toBe('Title');
	press('Escape');
	expect([document.activeElement, onclose.mock.calls.length]).toEqual([button, 0]);

	press('ArrowUp');
	await nextTurn();
	press('Tab');
	expect(document.querySelector('[role=menu]')).toBeNull();
	// From where the key itself leads to the next control, not to the start of the dialog
	expect(document.activeElement).toBe(button);

	button.click();
	flushSync();
	document.querySelectorAll<HTMLElement>('[role=menuitemradio]')[1]!.click();
	expect(onselect).toHaveBeenCalledExactlyOnceWith('old');
	expect(document.activeElement).toBe(button);
});
