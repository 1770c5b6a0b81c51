export type PatternType =
	| 'habit_formation'
	| 'maintenance'
	| 'deadline_project'
	| 'communication'
	| 'research'
	| 'decision'
	| 'note'
	| 'general';

/** A kind of follow-up, and how it looks. */
export type WorkflowPattern = {
	type: PatternType;
	name: string;
	/** For `getAtomIcon` */
	icon: string;
	description: string;
	color: { bg: string; border: string; text: string; accent: string };
};

const patterns: Omit<WorkflowPattern, 'icon'>[] = [
	{
		type: 'habit_formation',
		name: 'Habit',
		description: 'Build recurring behaviors and routines',
		color: {
			bg: 'bg-green-500/10',
			border: 'border-green-500/50',
			text: 'text-green-300',
			accent: 'bg-green-500'
		}
	},
	{
		type: 'maintenance',
		name: 'Maintenance',
		description: 'Recurring interval-based tasks',
		color: {
			bg: 'bg-blue-500/10',
			border: 'border-blue-500/50',
			text: 'text-blue-300',
			accent: 'bg-blue-500'
		}
	},
	{
		type: 'deadline_project',
		name: 'Deadline',
		description: 'Time-sensitive projects with deadlines',
		color: {
			bg: 'bg-red-500/10',
			border: 'border-red-500/50',
			text: 'text-red-300',
			accent: 'bg-red-500'
		}
	},
	{
		type: 'communication',
		name: 'Communication',
		description: 'Messages, emails, and follow-ups',
		color: {
			bg: 'bg-purple-500/10',
			border: 'border-purple-500/50',
			text: 'text-purple-300',
			accent: 'bg-purple-500'
		}
	},
	{
		type: 'research',
		name: 'Research',
		description: 'Information gathering and learning',
		color: {
			bg: 'bg-yellow-500/10',
			border: 'border-yellow-500/50',
			text: 'text-yellow-300',
			accent: 'bg-yellow-500'
		}
	},
	{
		type: 'decision',
		name: 'Decision',
		description: 'Choices and evaluations',
		color: {
			bg: 'bg-indigo-500/10',
			border: 'border-indigo-500/50',
			text: 'text-indigo-300',
			accent: 'bg-indigo-500'
		}
	},
	{
		type: 'note',
		name: 'Note',
		description: 'Reference information and insights',
		color: {
			bg: 'bg-gray-500/10',
			border: 'border-gray-500/50',
			text: 'text-gray-300',
			accent: 'bg-gray-500'
		}
	},
	{
		type: 'general',
		name: 'General',
		description: 'General action',
		color: {
			bg: 'bg-white/5',
			border: 'border-card-border',
			text: 'text-gray-300',
			accent: 'bg-accent'
		}
	}
];

export const WORKFLOW_PATTERNS = Object.fromEntries(
	patterns.map((pattern) => [pattern.type, { ...pattern, icon: pattern.type }])
) as Record<PatternType, WorkflowPattern>;

/** Which pattern a suggestion belongs to, by its kind; any other is a general one. */
export const SUGGESTION_KIND_PATTERNS = new Map<string, PatternType>([
	['habit', 'habit_formation'],
	['start', 'habit_formation'],
	['track', 'habit_formation'],
	['maintenance', 'maintenance'],
	['schedule', 'maintenance'],
	['schedule_block', 'deadline_project'],
	['deadline', 'deadline_project'],
	['milestone', 'deadline_project'],
	['draft', 'communication'],
	['email', 'communication'],
	['message', 'communication'],
	['follow_up', 'communication'],
	['research', 'research'],
	['learn', 'research'],
	['analyze', 'decision'],
	['decide', 'decision'],
	['evaluate', 'decision'],
	['archive', 'note'],
	['save', 'note'],
	['note', 'note'],
	['task', 'general'],
	['complete', 'general'],
	['talk_to_guide', 'general']
]);
