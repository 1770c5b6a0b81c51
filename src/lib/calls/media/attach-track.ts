import type { Attachment } from 'svelte/attachments';
import type { Track } from 'livekit-client';

/** Shows a media track inside an element. A picture makes no sound unless `muted` is false. */
export function attachTrack(
	track: Pick<Track, 'attach' | 'detach' | 'kind'>,
	className = '',
	muted = track.kind === 'video'
): Attachment<HTMLElement> {
	return (container) => {
		const element = track.attach();
		element.autoplay = true;
		element.setAttribute('playsinline', '');
		element.muted = muted;
		element.className = className;
		container.append(element);
		return () => {
			track.detach(element);
			element.remove();
		};
	};
}
