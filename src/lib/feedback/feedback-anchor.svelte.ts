import type { FeedbackKind } from './feedback.ts';

/** How many header buttons that open the feedback sheet are on the page */
let anchors = $state(0);

export const feedbackAnchored = {
	get current() {
		return anchors > 0;
	}
};

/** For a header button that mounts; the function that comes back is for when it goes. */
export function registerFeedbackAnchor(): () => void {
	anchors++;
	return () => {
		anchors = Math.max(0, anchors - 1);
	};
}

const pagesWithoutButton = ['/onboarding', '/guest', '/call-diagnostic', '/jitsi'];

export const hasFeedbackButton = (path: string) =>
	!pagesWithoutButton.some((start) => path.startsWith(start));

export function openFeedback(kind: FeedbackKind = 'issue') {
	window.dispatchEvent(new CustomEvent('open-feedback', { detail: { kind } }));
}
