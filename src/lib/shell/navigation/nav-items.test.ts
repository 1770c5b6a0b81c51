import { expect, test } from 'vitest';
import {
	adminNavItems,
	desktopNavItems,
	isNavItemActive,
	libraryNavItems,
	menuNavItems,
	mobileNavItems,
	navItemIcon,
	navItems,
	sidebarNavItems,
	type NavItem
} from './nav-items.ts';

const ids = (items: NavItem[]) => items.map((item) => item.id).join(' ');

test.each([
	['/', 'home'],
	['/tasks/12', 'tasks'],
	['/meetings/timeline', 'meetings'],
	['/search-results', 'search'],
	['/admin/ai-logs', 'admin-ai-logs'],
	['/user-profile', '']
])('on %s the active entry is "%s"', (path, active) => {
	expect(ids(navItems.filter((item) => isNavItemActive(item, path)))).toBe(active);
});

test('each surface holds its entries in the order of the table', () => {
	expect(ids(mobileNavItems())).toBe('now board flow search contacts');
	expect(ids(sidebarNavItems)).toBe(
		'now board home daily-loop flow assistant search tasks teams signals contacts'
	);
	expect(ids(libraryNavItems())).toBe('meetings documents projects recipes contracts digests');
	expect(ids(menuNavItems)).toBe(
		'now board home daily-loop flow assistant search meetings documents projects tasks teams recipes contracts digests signals contacts'
	);
});

test('only an admin gets the admin entries, and never in the bottom bar', () => {
	const admin = 'admin-feedback admin-live-ops admin-ai-config admin-ai-logs';
	expect(ids(adminNavItems(true))).toBe(admin);
	expect(ids(desktopNavItems(true))).toContain(admin);
	expect(adminNavItems()).toEqual([]);
	expect(ids(desktopNavItems())).not.toContain('admin');
	expect(mobileNavItems(true)).toEqual(mobileNavItems());
});

test('the icon follows the active state where the entry has a second one', () => {
	const projects = navItems.find((item) => item.id === 'projects')!;
	expect(navItemIcon(projects, '/projects/3')).toBe('FolderOpen');
	expect(navItemIcon(projects, '/tasks')).toBe('Folder');
});
