/** What surrounds the pages of somebody who is signed in; the login page does without its weight. */
export { default as DesktopSidebar } from './DesktopSidebar.svelte';
export { default as FeedbackSheet } from './FeedbackSheet.svelte';
export { default as MobileNav } from './MobileNav.svelte';
export { default as MobileTabBar } from './MobileTabBar.svelte';
