import type { LucideIcon } from '@lucide/svelte';
import Archive from '@lucide/svelte/icons/archive';
import Ban from '@lucide/svelte/icons/ban';
import Bell from '@lucide/svelte/icons/bell';
import BookOpen from '@lucide/svelte/icons/book-open';
import Calendar from '@lucide/svelte/icons/calendar';
import Bars from '@lucide/svelte/icons/chart-no-axes-column';
import CircleCheck from '@lucide/svelte/icons/circle-check';
import CircleQuestionMark from '@lucide/svelte/icons/circle-question-mark';
import Clock from '@lucide/svelte/icons/clock';
import FileText from '@lucide/svelte/icons/file-text';
import Lightbulb from '@lucide/svelte/icons/lightbulb';
import Link from '@lucide/svelte/icons/link';
import Loader from '@lucide/svelte/icons/loader';
import Mail from '@lucide/svelte/icons/mail';
import MessageCircle from '@lucide/svelte/icons/message-circle';
import Pause from '@lucide/svelte/icons/pause';
import PenTool from '@lucide/svelte/icons/pen-tool';
import Play from '@lucide/svelte/icons/play';
import RefreshCw from '@lucide/svelte/icons/refresh-cw';
import Save from '@lucide/svelte/icons/save';
import Scale from '@lucide/svelte/icons/scale';
import Search from '@lucide/svelte/icons/search';
import SquareCheck from '@lucide/svelte/icons/square-check';
import Wrench from '@lucide/svelte/icons/wrench';
import Zap from '@lucide/svelte/icons/zap';
import { MessageSquare } from '#lib/ui/entity-styles.ts';
import { FailureIcon } from '#lib/ui/messages/failure-icon.ts';

/** Glyphs for pages that show atoms beside these icons */
export { Link, MessageCircle };

const icons = new Map<string, LucideIcon>(
	Object.entries({
		// Atom types
		task: SquareCheck,
		idea: Lightbulb,
		question: CircleQuestionMark,
		decision: Scale,
		log: FileText,
		research: Search,
		// Patterns in how somebody works
		habit_formation: RefreshCw,
		maintenance: Wrench,
		deadline_project: Clock,
		communication: MessageSquare,
		note: FileText,
		general: Lightbulb,
		// Directions
		expand: Zap,
		connect: Link,
		draft: PenTool,
		analyze: Bars,
		schedule: Calendar,
		talk_to_guide: MessageCircle,
		habit: RefreshCw,
		start: Play,
		track: Bars,
		email: Mail,
		message: MessageSquare,
		follow_up: Bell,
		learn: BookOpen,
		decide: Scale,
		evaluate: Scale,
		archive: Archive,
		save: Save,
		complete: CircleCheck,
		// Branch statuses
		pending: Clock,
		in_progress: Loader,
		awaiting_input: Pause,
		completed: CircleCheck,
		failed: FailureIcon,
		cancelled: Ban
	})
);

export const getAtomIcon = (key: string): LucideIcon => icons.get(key) ?? Lightbulb;

const colors = new Map([
	['task', 'text-blue-400'],
	['idea', 'text-purple-400'],
	['question', 'text-yellow-400'],
	['decision', 'text-pink-400'],
	['log', 'text-green-400'],
	['research', 'text-orange-400']
]);

/** The text colour of an atom type; dots and lines take it over as the current colour. */
export const atomTypeColor = (type: string): string => colors.get(type) ?? 'text-gray-400';
