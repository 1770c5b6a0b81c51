import { cardClass } from '#lib/ui/styles.ts';

/** A card while somebody edits in it, and on a phone; else one line under the title. */
export const boxClass = (editing: boolean) => [
	cardClass(),
	'min-w-0 p-4',
	editing ? 'lg:w-md' : 'lg:flex lg:items-center lg:gap-3 lg:border-0 lg:bg-transparent lg:p-0'
];
