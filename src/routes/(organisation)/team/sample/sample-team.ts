import { PRODUCT_DOMAIN } from '$app/env/public';

export type SampleMeeting = {
	name: string;
	date: string;
	description: string;
	href: string;
	status: 'processing' | 'completed';
};

export type SampleFolder = {
	name: string;
	meetings: SampleMeeting[];
	children: SampleFolder[];
	/** Shown above the meetings */
	content?: string;
};

export type SampleTask = {
	description: string;
	deadline: string;
	assigneeName: string;
	assigneeImage: string;
	flagged: boolean;
};

export type SampleMember = {
	memberName: string;
	memberImage: string;
	email: string;
	role: string;
	department: string;
};

type MeetingText = [
	name: string,
	date: string,
	description: string,
	status?: SampleMeeting['status']
];

const folder = (
	name: string,
	meetings: MeetingText[],
	children: SampleFolder[] = []
): SampleFolder => ({
	name,
	meetings: meetings.map(([name, date, description, status = 'completed']) => ({
		name,
		date,
		description,
		href: '#',
		status
	})),
	children
});

export const sampleTeam = {
	name: 'Lighthouse studio',
	description: 'We design the signs, maps and guides that help people find their way.',
	logo: '/teamImage.png',
	invitationLink: `${PRODUCT_DOMAIN}/invitation-glow4820175`
};

export const sampleFolders: SampleFolder[] = [
	folder('Weekly planning', [
		['Week 24', '08/06/2026', 'The harbour signs come first, the brochure can wait.', 'processing'],
		['Week 23', '01/06/2026', 'Two deadlines moved, and who covers for Ines.'],
		['Week 22', '25/05/2026', 'A short week: only what the printer needs.'],
		['Week 21', '18/05/2026', 'The summer plan, with everybody’s days off.']
	]),
	folder('Design reviews', [
		['Harbour map, third draft', '09/06/2026', 'The ferry lines read well now.', 'processing'],
		['Colours for the night signs', '04/06/2026', 'Amber won over white after the test outside.'],
		['Icons for the museum guide', '28/05/2026', 'Fewer details, thicker lines.'],
		['Harbour map, second draft', '21/05/2026', 'Too much text around the pier.'],
		['Type on small signs', '14/05/2026', 'What can be read from ten metres away.'],
		['Trail markers', '07/05/2026', 'Wood or metal, and how they age.'],
		['Harbour map, first draft', '30/04/2026', 'The north is on top after all.']
	]),
	folder(
		'Clients',
		[
			['New enquiries', '05/06/2026', 'Three came in, and we have room for one.'],
			['Prices for next year', '22/05/2026', 'What a site visit costs us.'],
			['How clients find us', '08/05/2026', 'Mostly through other clients.']
		],
		[
			folder('Harbour office', [
				['Walk along the quay', '03/06/2026', 'Where people stop and look around.'],
				['Kick-off', '20/04/2026', 'Forty signs before the season starts.'],
				['Offer', '02/04/2026', 'What is in it, and what is not.']
			]),
			folder('City museum', [
				['Guide for children', '02/06/2026', 'A fox leads through the rooms.', 'processing'],
				['Lifts and stairs', '19/05/2026', 'Routes without a single step.'],
				['Opening hours', '12/05/2026', 'One sign that is right all year.'],
				['Kick-off', '27/04/2026', 'Four floors and two entrances.']
			]),
			folder('Hill trails', [
				['Weather test', '29/05/2026', 'Two months of rain have not hurt the markers.'],
				['Crossings', '15/05/2026', 'Every turn gets a sign on both sides.'],
				['Kick-off', '11/05/2026', 'Sixty kilometres, and who walks them.']
			])
		]
	),
	folder('Looking back', [
		['What we learned in May', '02/06/2026', 'Show drafts earlier, on paper.'],
		['What we learned in April', '05/05/2026', 'One contact for each client is enough.'],
		['What we learned in March', '01/04/2026', 'Fewer meetings on Thursdays.']
	])
];

const member = (number: number, memberName: string, department: string): SampleMember => ({
	memberName,
	memberImage: `/member${number}.png`,
	email: `${memberName.split(' ')[0]!.toLowerCase()}@example.com`,
	role: 'Member',
	department
});

export const sampleMembers: SampleMember[] = [
	member(1, 'Ines Moreau', 'Design'),
	member(2, 'Tomas Riedl', 'Design'),
	member(3, 'Priya Nair', 'Production'),
	member(4, 'Jonas Holm', 'Client work'),
	member(5, 'Amara Obi', 'Research')
];

const task = (
	description: string,
	deadline: string,
	assignee: number,
	flagged = false
): SampleTask => {
	const { memberName, memberImage } = sampleMembers[assignee - 1]!;
	return {
		description,
		deadline,
		assigneeName: memberName,
		assigneeImage: memberImage,
		flagged
	};
};

export const sampleTasks: SampleTask[] = [
	task('Send the harbour map to the printer', '15/06/2026', 3, true),
	task('Measure the entrances of the museum', '18/06/2026', 1),
	task('Ask three hikers to try the new markers', '26/06/2026', 5)
];
