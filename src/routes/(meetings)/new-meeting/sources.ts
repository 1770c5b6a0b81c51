/** What a meeting can be made from. */
export const sources = [
	{
		id: 'import',
		title: 'Import file',
		subtitle: 'import from your computer',
		icon: '/import.png'
	},
	{
		id: 'record-online',
		title: 'Record online meeting',
		subtitle: 'record video meeting online',
		icon: '/record.png'
	},
	{
		id: 'record-local',
		title: 'Record local meeting',
		subtitle: 'record meeting in real time',
		icon: '/record.png'
	},
	{ id: 'notes', title: 'Manual notes', subtitle: 'take manual notes', icon: '/notes.png' },
	{
		id: 'youtube',
		title: 'YouTube Video',
		subtitle: 'paste video URL to import',
		icon: '/youtube.png'
	}
] as const;

export type SourceId = (typeof sources)[number]['id'];
