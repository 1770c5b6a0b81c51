/** Whether a text names a video there; blanks around it and capitals in the host count as mistakes. */
export const isYouTubeUrl = (text: string): boolean =>
	/^(https?:\/\/)?((www|m)\.)?(youtube\.com|youtu\.be|youtube)\/.+$/.test(text);
