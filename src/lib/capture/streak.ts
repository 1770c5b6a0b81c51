const messages: [days: number, text: string][] = [
	[30, 'Thirty days and counting.'],
	[14, 'Two weeks unbroken.'],
	[7, 'One week strong.'],
	[2, "You're building momentum."],
	[1, 'Great start. Keep it going tomorrow.']
];

export const streakMessage = (days: number) =>
	messages.find(([least]) => days >= least)?.[1] ?? 'Start your first capture today.';

export const countOfDays = (count?: number | null) =>
	`${count ?? '–'} ${count === 1 ? 'day' : 'days'}`;
