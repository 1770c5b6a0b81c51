import type { LucideIcon } from '@lucide/svelte';
import Briefcase from '@lucide/svelte/icons/briefcase';
import Coins from '@lucide/svelte/icons/coins';
import FilePen from '@lucide/svelte/icons/file-pen';
import FileText from '@lucide/svelte/icons/file-text';
import Files from '@lucide/svelte/icons/files';
import Hammer from '@lucide/svelte/icons/hammer';
import Handshake from '@lucide/svelte/icons/handshake';
import House from '@lucide/svelte/icons/house';
import Laptop from '@lucide/svelte/icons/laptop';
import Lock from '@lucide/svelte/icons/lock';
import Pencil from '@lucide/svelte/icons/pencil';
import User from '@lucide/svelte/icons/user';

export type ContractType = { id: string; label: string; icon: LucideIcon };

/** In the order in which every picker lists them */
export const CONTRACT_TYPES: ContractType[] = [
	{ id: 'generic', label: 'Generic', icon: Files },
	{ id: 'service_agreement', label: 'Service Agreement', icon: FilePen },
	{ id: 'nda', label: 'NDA', icon: Lock },
	{ id: 'employment', label: 'Employment', icon: User },
	{ id: 'consulting', label: 'Consulting', icon: Briefcase },
	{ id: 'partnership', label: 'Partnership', icon: Handshake },
	{ id: 'software_development', label: 'Software Development', icon: Laptop },
	{ id: 'contractor_work', label: 'Contractor / Handyman', icon: Hammer },
	{ id: 'sales', label: 'Sales', icon: Coins },
	{ id: 'rental', label: 'Rental/Lease', icon: House },
	{ id: 'custom', label: 'Custom', icon: Pencil },
	{ id: 'other', label: 'Other', icon: FileText }
];
