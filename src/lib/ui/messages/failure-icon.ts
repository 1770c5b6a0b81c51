/** The one glyph for "this failed": error toasts and failed work share it. */
export { default as FailureIcon } from '@lucide/svelte/icons/circle-x';
