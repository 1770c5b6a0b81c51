import type { LucideIcon } from '@lucide/svelte';
import Archive from '@lucide/svelte/icons/archive';
import ArrowRight from '@lucide/svelte/icons/arrow-right';
import Ban from '@lucide/svelte/icons/ban';
import Calendar from '@lucide/svelte/icons/calendar';
import CircleQuestionMark from '@lucide/svelte/icons/circle-question-mark';
import Clock from '@lucide/svelte/icons/clock';
import FileText from '@lucide/svelte/icons/file-text';
import Flame from '@lucide/svelte/icons/flame';
import Folder from '@lucide/svelte/icons/folder';
import Lightbulb from '@lucide/svelte/icons/lightbulb';
import Link from '@lucide/svelte/icons/link';
import ListChecks from '@lucide/svelte/icons/list-checks';
import Medal from '@lucide/svelte/icons/medal';
import MessageSquare from '@lucide/svelte/icons/message-square-text';
import Moon from '@lucide/svelte/icons/moon';
import Play from '@lucide/svelte/icons/play';
import Scale from '@lucide/svelte/icons/scale';
import Search from '@lucide/svelte/icons/search';
import Sparkles from '@lucide/svelte/icons/sparkles';
import SquareCheckBig from '@lucide/svelte/icons/square-check-big';
import User from '@lucide/svelte/icons/user';
import Video from '@lucide/svelte/icons/video';
import Zap from '@lucide/svelte/icons/zap';

/** Glyphs for pages that show an action or an atom beside these styles */
export {
	ArrowRight,
	Ban,
	Clock,
	Flame,
	Link,
	ListChecks,
	MessageSquare,
	Moon,
	Play,
	Scale,
	Sparkles,
	Zap
};

const families = {
	sky: { chip: 'border-sky-400/20 bg-sky-400/10 text-sky-200', rail: 'bg-sky-400/60' },
	emerald: {
		chip: 'border-emerald-400/20 bg-emerald-400/10 text-emerald-200',
		rail: 'bg-emerald-400/60'
	},
	purple: {
		chip: 'border-purple-400/20 bg-purple-400/10 text-purple-200',
		rail: 'bg-purple-400/60'
	},
	amber: { chip: 'border-amber-400/20 bg-amber-400/10 text-amber-200', rail: 'bg-amber-400/60' },
	rose: { chip: 'border-rose-400/20 bg-rose-400/10 text-rose-200', rail: 'bg-rose-400/60' },
	pink: { chip: 'border-pink-400/20 bg-pink-400/10 text-pink-200', rail: 'bg-pink-400/60' },
	indigo: {
		chip: 'border-indigo-400/20 bg-indigo-400/10 text-indigo-200',
		rail: 'bg-indigo-400/60'
	},
	neutral: { chip: 'border-white/10 bg-white/5 text-secondary', rail: 'bg-white/25' }
};

export type EntityStyle = {
	icon: LucideIcon;
	/** Colours of a small badge; the badge brings its own border width and shape */
	chip: string;
	/** Colour of a thin bar along the edge of a row or card */
	rail: string;
	label: string;
};

const style = (icon: LucideIcon, family: keyof typeof families, label: string): EntityStyle => ({
	icon,
	...families[family],
	label
});

const atom = style(Sparkles, 'sky', 'Atom');

/** How each kind of record looks, by the name that the backend gives it. */
export const entityStyles: Record<string, EntityStyle> = {
	atom,
	mind_atom: atom,
	idea: style(Lightbulb, 'sky', 'Idea'),
	question: style(CircleQuestionMark, 'amber', 'Question'),
	decision: style(Scale, 'amber', 'Decision'),
	log: style(ListChecks, 'neutral', 'Log'),
	research: style(Search, 'indigo', 'Research'),
	task: style(SquareCheckBig, 'emerald', 'Task'),
	action_point: style(SquareCheckBig, 'rose', 'Action point'),
	meeting: style(Calendar, 'amber', 'Meeting'),
	media: style(Video, 'purple', 'Media'),
	document: style(FileText, 'pink', 'Document'),
	transcript_segment: style(MessageSquare, 'pink', 'Transcript'),
	folder: style(Folder, 'neutral', 'Folder'),
	person: style(User, 'indigo', 'Person'),
	contact: style(User, 'indigo', 'Contact')
};

export const fallbackEntityStyle = style(FileText, 'neutral', 'Item');

export function entityStyle(kind?: string | null): EntityStyle {
	const known = kind && Object.hasOwn(entityStyles, kind) ? entityStyles[kind] : undefined;
	return known ?? fallbackEntityStyle;
}

const suggestionIcons = new Map<string, LucideIcon>([
	['schedule', Calendar],
	['start', Play],
	['defer', Clock],
	['archive', Archive],
	['expand', Sparkles],
	['research', Search],
	['ask_someone', MessageSquare],
	['list_options', ListChecks],
	['sleep_on_it', Moon],
	['decide_now', Zap],
	['link_to_task', Link],
	['dismiss', Ban]
]);

export const suggestionActionIcon = (kind?: string | null): LucideIcon =>
	suggestionIcons.get(kind ?? '') ?? ArrowRight;

const templateIcons = new Map<string, LucideIcon>([
	['basic', Zap],
	['gold_standard', Medal]
]);

/** The glyph of a template for processing meetings */
export const templateIcon = (kind?: string | null): LucideIcon =>
	templateIcons.get(kind ?? '') ?? FileText;

/** Text colour of a count of days, warmer the longer it lasts */
export function ageColorClass(days: number): string {
	if (days >= 30) return 'text-orange-300';
	if (days >= 14) return 'text-amber-300';
	if (days >= 7) return 'text-yellow-200';
	if (days >= 3) return 'text-gray-300';
	return 'text-gray-400';
}
