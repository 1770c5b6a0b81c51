type DirectionStyle = {
	/** Key of its icon among the atom icons */
	icon: string;
	color: { bg: string; border: string; text: string };
	gradient: string;
};

const style = (
	icon: string,
	bg: string,
	border: string,
	text: string,
	gradient: string
): DirectionStyle => ({
	icon,
	color: { bg, border, text },
	gradient: `bg-linear-to-r ${gradient}`
});

const talk = style(
	'talk_to_guide',
	'bg-accent/10',
	'border-accent/40',
	'text-accent-text',
	'from-accent/20 to-purple-600/10'
);

// Whole class names, or they wouldn't be found and built
const styles = new Map(
	[
		style(
			'research',
			'bg-yellow-400/10',
			'border-yellow-400/40',
			'text-yellow-200',
			'from-yellow-400/20 to-yellow-600/10'
		),
		style(
			'expand',
			'bg-purple-400/10',
			'border-purple-400/40',
			'text-purple-200',
			'from-purple-400/20 to-purple-600/10'
		),
		style(
			'connect',
			'bg-blue-400/10',
			'border-blue-400/40',
			'text-blue-200',
			'from-blue-400/20 to-blue-600/10'
		),
		style(
			'task',
			'bg-green-400/10',
			'border-green-400/40',
			'text-green-200',
			'from-green-400/20 to-green-600/10'
		),
		style(
			'draft',
			'bg-pink-400/10',
			'border-pink-400/40',
			'text-pink-200',
			'from-pink-400/20 to-pink-600/10'
		),
		style(
			'analyze',
			'bg-indigo-400/10',
			'border-indigo-400/40',
			'text-indigo-200',
			'from-indigo-400/20 to-indigo-600/10'
		),
		style(
			'schedule',
			'bg-orange-400/10',
			'border-orange-400/40',
			'text-orange-200',
			'from-orange-400/20 to-orange-600/10'
		)
	].map((look) => [look.icon, look])
);

/** How a direction looks; one of a kind that nobody knows is a talk. */
export const getDirectionStyle = (type?: string | null): DirectionStyle =>
	styles.get(type ?? '') ?? talk;
