import { goto } from '$app/navigation';
import FileText from '@lucide/svelte/icons/file-text';
import Mic from '@lucide/svelte/icons/mic';
import FilePenLine from '@lucide/svelte/icons/file-pen-line';
import SquareCheckBig from '@lucide/svelte/icons/square-check-big';
import Video from '@lucide/svelte/icons/video';

/** What the "New" menus offer. */
export const createEntries = [
	{
		label: 'Quick Capture',
		hint: 'Voice or text',
		icon: Mic,
		run: () => window.dispatchEvent(new CustomEvent('open-quick-capture'))
	},
	{ label: 'New Document', icon: FileText, run: () => goto('/documents?create=true') },
	{ label: 'New Meeting', icon: Video, run: () => goto('/new-meeting') },
	{ label: 'New Task', icon: SquareCheckBig, run: () => goto('/tasks?create=true') },
	{
		label: 'New Contract',
		icon: FilePenLine,
		run: () => goto('/contracts?prompt=1'),
		desktopOnly: true
	}
];

export type CreateEntry = (typeof createEntries)[number];
