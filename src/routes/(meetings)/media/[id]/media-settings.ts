import type { PageTexts } from '#lib/meetings/page-texts.svelte.ts';

export type MediaSettings = PageTexts<{
	title: string;
	description: string;
	isForTeam: boolean;
	team: string;
	folder: string;
}>;
