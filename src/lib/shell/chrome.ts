/** What surrounds the pages of somebody who is signed in; the login page does without its weight. */
export { default as DesktopSidebar } from './navigation/DesktopSidebar.svelte';
export { default as FeedbackSheet } from '../feedback/FeedbackSheet.svelte';
export { default as MobileNav } from './navigation/MobileNav.svelte';
export { default as MobileTabBar } from './navigation/MobileTabBar.svelte';
