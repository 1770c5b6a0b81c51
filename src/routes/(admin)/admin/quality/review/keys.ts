import { isDialogOpen } from '#lib/ui/dialogs/dialog-layers.ts';
import type { ReviewDesk } from './desk.svelte.ts';

const isField = (target: EventTarget | null) =>
	target instanceof HTMLElement &&
	(target.isContentEditable || target.matches('input, textarea, select'));

/** Answers what a key does there, if it is one of the review's. */
function actionOf(event: KeyboardEvent, desk: ReviewDesk): (() => unknown) | undefined {
	const { review, player, cursor } = desk;
	const { target, key, code, metaKey } = event;
	const isHeld = metaKey || event.ctrlKey || event.altKey;
	if (isField(target)) {
		if (key === 'Enter' && metaKey) return desk.save;
		if (key !== 'Escape' || isHeld || review!.editing === null) return;
		const isInEditor = (target as HTMLElement).closest('[data-segment-editor]');
		return isInEditor ? review!.cancelEdit : review!.leaveEdit;
	}
	if (isHeld) return;
	if (code === 'Space') return event.repeat ? () => {} : player!.toggle;
	return {
		j: () => player!.seekBy(-5),
		l: () => player!.seekBy(5),
		e: desk.editActive,
		arrowup: () => cursor!.step(-1),
		arrowdown: () => cursor!.step(1)
	}[key.toLowerCase()];
}

export function handleReviewKey(event: KeyboardEvent, desk: ReviewDesk) {
	if (!desk.review || desk.isOpening || isDialogOpen()) return;
	if (event.defaultPrevented || event.isComposing) return;
	const act = actionOf(event, desk);
	if (!act) return;
	event.preventDefault();
	act();
}

/** Some browsers press a focused button when Space is let go, whatever became of the key before. */
export function holdBackClick(event: KeyboardEvent, { review }: ReviewDesk) {
	if (event.code === 'Space' && review && !isDialogOpen() && !isField(event.target))
		event.preventDefault();
}
