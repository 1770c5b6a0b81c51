import type { LucideIcon } from '@lucide/svelte';
import Archive from '@lucide/svelte/icons/archive';
import Calendar from '@lucide/svelte/icons/calendar';
import CircleCheck from '@lucide/svelte/icons/circle-check';
import Clock from '@lucide/svelte/icons/clock';
import FileText from '@lucide/svelte/icons/file-text';
import Lightbulb from '@lucide/svelte/icons/lightbulb';
import ListChecks from '@lucide/svelte/icons/list-checks';
import Mail from '@lucide/svelte/icons/mail';
import Play from '@lucide/svelte/icons/play';
import Scissors from '@lucide/svelte/icons/scissors';
import Sparkles from '@lucide/svelte/icons/sparkles';

const icons = new Map<string, LucideIcon>([
	['contract_edit', FileText],
	['task', ListChecks],
	['schedule', Calendar],
	['guide_schedule', Calendar],
	['archive', Archive],
	['complete', CircleCheck],
	['start', Play],
	['defer', Clock],
	['email_draft', Mail],
	['task_breakdown', Scissors],
	['task_suggestion', Lightbulb]
]);

export const suggestionIcon = (type: string) => icons.get(type) ?? Sparkles;

const tints = new Map([
	['contacts', 'border-sky-400/30 bg-sky-400/10 text-sky-200'],
	['tasks', 'border-emerald-400/30 bg-emerald-400/10 text-emerald-200'],
	['meetings', 'border-amber-400/30 bg-amber-400/10 text-amber-200'],
	['atoms', 'border-purple-400/30 bg-purple-400/10 text-purple-200'],
	['decisions', 'border-indigo-400/30 bg-indigo-400/10 text-indigo-200'],
	['guide', 'border-cyan-400/30 bg-cyan-400/10 text-cyan-200']
]);

export const domainTint = (domain: string | null | undefined) =>
	tints.get(domain ?? '') ?? 'border-white/10 bg-white/5 text-secondary';

export function confidenceTint(confidence: number): string {
	if (confidence >= 0.8) return 'bg-emerald-400';
	return confidence >= 0.5 ? 'bg-amber-400' : 'bg-red-400';
}

type Words = {
	reject: string;
	edit: string;
	accept: string;
	rejectPlaceholder: string;
	rejectConfirm: string;
	editPrompt: string;
	editPlaceholder: string;
	editSave: string;
};

/** What the steps are called when accepting changes the user's data */
const changing: Words = {
	reject: 'Reject',
	edit: 'Edit',
	accept: 'Accept',
	rejectPlaceholder: 'Why are you rejecting this? (optional)',
	rejectConfirm: 'Confirm Reject',
	editPrompt: 'What would you like to change?',
	editPlaceholder: 'Describe your modifications...',
	editSave: 'Save Edit'
};

const judging: Words = {
	reject: 'Not useful',
	edit: 'Comment',
	accept: 'Good suggestion',
	rejectPlaceholder: 'Why is this not useful? (optional)',
	rejectConfirm: 'Confirm',
	editPrompt: 'What is wrong with this suggestion?',
	editPlaceholder: 'Your comment is stored with the signal.',
	editSave: 'Save comment'
};

export const wordsFor = (appliesChange: boolean | undefined) =>
	appliesChange === true ? changing : judging;
