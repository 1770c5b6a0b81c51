import type { IconName } from '#lib/ui/NamedIcon.svelte';

export type NavItem = {
	id: string;
	label: string;
	/** Shorter text for the phone's bottom bar */
	mobileLabel?: string;
	link: string;
	icon: IconName;
	/** Drawn while the entry is active */
	iconActive?: IconName;
	exactMatch: boolean;
	showInMobile: boolean;
	showInDesktop: boolean;
	libraryGroup?: boolean;
	adminOnly?: boolean;
};

const everywhere = { exactMatch: false, showInMobile: true, showInDesktop: true };
const desktop = { exactMatch: false, showInMobile: false, showInDesktop: true };
const nowhere = { exactMatch: false, showInMobile: false, showInDesktop: false };
const library = { ...desktop, libraryGroup: true };
const admin = { ...desktop, adminOnly: true };

// prettier-ignore
export const navItems: NavItem[] = [
	{ id: 'now', label: 'Now', link: '/now', icon: 'Target', ...everywhere },
	{ id: 'board', label: 'Board', link: '/board', icon: 'Columns3', ...everywhere },
	{ id: 'home', label: 'My mind', link: '/', icon: 'Home', ...desktop, exactMatch: true },
	{ id: 'daily-loop', label: 'Daily Loop', mobileLabel: 'Daily', link: '/daily-loop', icon: 'Sun', ...desktop },
	{ id: 'new-meeting', label: 'Meeting', link: '/new-meeting', icon: 'Plus', ...nowhere },
	{ id: 'flow', label: 'Flow', link: '/flow', icon: 'Atom', ...everywhere },
	{ id: 'assistant', label: 'Assistant', link: '/assistant', icon: 'Bot', ...desktop },
	{ id: 'checkin', label: 'Check-in', link: '/checkin', icon: 'PenSquare', ...nowhere },
	{ id: 'search', label: 'Search', link: '/search', icon: 'Search', ...everywhere },
	{ id: 'meetings', label: 'Meetings', link: '/meetings', icon: 'Video', ...library },
	{ id: 'documents', label: 'Documents', link: '/documents', icon: 'FileStack', ...library },
	{ id: 'projects', label: 'Projects', link: '/projects', icon: 'Folder', iconActive: 'FolderOpen', ...library },
	{ id: 'tasks', label: 'Tasks', link: '/tasks', icon: 'ListTodo', ...desktop },
	{ id: 'teams', label: 'Teams', link: '/teams', icon: 'Users', ...desktop },
	{ id: 'help', label: 'Help', link: '/help', icon: 'HelpCircle', ...desktop },
	{ id: 'recipes', label: 'Recipes', link: '/recipes', icon: 'BookOpen', ...library },
	{ id: 'settings', label: 'Settings', link: '/settings', icon: 'Settings', ...desktop },
	{ id: 'contracts', label: 'Contracts', link: '/contracts', icon: 'FileText', ...library },
	{ id: 'digests', label: 'Digests', link: '/digests', icon: 'Headphones', ...library },
	{ id: 'signals', label: 'Signals', link: '/signals', icon: 'Bell', ...desktop },
	{ id: 'contacts', label: 'Contacts', link: '/contacts', icon: 'Contact', ...everywhere },
	{ id: 'admin-feedback', label: 'Feedback inbox', link: '/admin/feedback', icon: 'Inbox', ...admin },
	{ id: 'admin-live-ops', label: 'Live ops', link: '/admin/live-ops', icon: 'Activity', ...admin },
	{ id: 'admin-ai-config', label: 'AI config', link: '/admin/ai-config', icon: 'SlidersHorizontal', ...admin },
	{ id: 'admin-ai-logs', label: 'AI logs', link: '/admin/ai-logs', icon: 'ScrollText', ...admin }
];

export function isNavItemActive(item: NavItem, path: string): boolean {
	return item.exactMatch ? path === item.link : path.startsWith(item.link);
}

export function navItemIcon(item: NavItem, path: string): IconName {
	return (isNavItemActive(item, path) && item.iconActive) || item.icon;
}

const allowed = (isAdmin: boolean) => (item: NavItem) => isAdmin || !item.adminOnly;

export const mobileNavItems = (isAdmin = false) =>
	navItems.filter((item) => item.showInMobile).filter(allowed(isAdmin));

export const desktopNavItems = (isAdmin = false) =>
	navItems.filter((item) => item.showInDesktop).filter(allowed(isAdmin));

export const adminNavItems = (isAdmin = false) =>
	isAdmin ? navItems.filter((item) => item.adminOnly) : [];

export const libraryNavItems = (isAdmin = false) =>
	desktopNavItems(isAdmin).filter((item) => item.libraryGroup);

const closes = (item: NavItem) => item.id === 'help' || item.id === 'settings';

/** The last rows of the sidebar and of the slide-in menu, above "Log out". */
export const closingNavItems = navItems.filter(closes);

/** The sidebar's first rows, above its groups. */
export const sidebarNavItems = desktopNavItems().filter(
	(item) => !item.libraryGroup && !closes(item)
);

/** The first rows of the phone's slide-in menu, which has no Library group. */
export const menuNavItems = navItems.filter(
	(item) => (item.showInMobile || item.showInDesktop) && !item.adminOnly && !closes(item)
);
