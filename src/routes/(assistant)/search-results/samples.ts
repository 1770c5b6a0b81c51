/** What the cards show until this page searches. */
export const task = { text: 'Send the revised offer to the printer', deadline: '14/03/2026' };

/**
 * Dates are ready-made text with the day first, as 14/03/2026 above shows, not Date objects.
 */
export const meeting = {
	title: 'Website relaunch',
	date: '09/03/2026',
	time: '10:30:00',
	privacy: 'Team',
	summary:
		'The first page opens with the menu. Pictures are taken in the morning, and the texts follow a week later. The budget is settled once both offers are there.'
};

/**
 * The picture's path starts at the site's root, so it doesn't depend on the route.
 */
export const note = {
	author: 'Lena Fischer',
	picture: '/member3.png',
	text: 'The old drawings are with the printer. Ask for them together with the offer, so that we wait only once.'
};
