const openings = ['Ask', 'Call', 'Thank', 'Invite', 'Update', 'Follow up with', 'Meet', 'Write to'];
const names = ['Maria', 'Jonas', 'Lena', 'the design team', 'Peter', 'the board', 'Sofie', 'Erik'];
const subjects = [
	'the budget',
	'the launch plan',
	'the pilot results',
	'the new contract',
	'the hiring plan',
	'the workshop',
	'the customer survey',
	'the autumn roadmap'
];

/** For long lists: the first 512 differ. */
export function sampleTitle(i: number): string {
	const who = names[Math.floor(i / openings.length) % names.length];
	const what = subjects[Math.floor(i / openings.length / names.length) % subjects.length];
	return `${openings[i % openings.length]} ${who} about ${what}`;
}
