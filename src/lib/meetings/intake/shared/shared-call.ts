import type { CallIdentityPick } from '../../../calls/identity/call-identity.ts';

/** A file that the user shared into the app from another app of the phone. */
export type PendingShare = {
	/** Where the plug-in keeps its copy */
	tempPath: string;
	name: string;
	mimeType: string;
	/** What the plug-in learnt about the share; all of it goes back with the upload */
	callMetadata?: Record<string, unknown> | null;
};

const nameFields = [
	'call_contact',
	'call_number',
	'share_title',
	'share_subject',
	'clip_label',
	'media_title'
];

const dateStamp =
	/^((meeting|recording|call(\s+recording)?)(\s+(from|on))?\s+)?\d{4}[-_.]\d{1,2}[-_.]\d{1,2}/i;

/** Dialers name their files by date when they don't know, or don't tell, who called. */
export function isRealCallName(value: unknown): boolean {
	if (typeof value !== 'string') return false;
	const text = value.trim();
	// Asked before the ending is cut off, which may be the day: 2024.05.01
	return !dateStamp.test(text) && text.replace(/\.[a-z0-9]{1,8}$/i, '') !== '';
}

/** Only a dialer's recording that nothing names asks the user whom it was with. */
export function needsCallNaming({ callMetadata }: PendingShare): boolean {
	const isFromDialer = String(callMetadata?.source_authority).toLowerCase().includes('dialer');
	return isFromDialer && !nameFields.some((field) => isRealCallName(callMetadata?.[field]));
}

/** The user's choice in the words of the upload. */
export function callIdentityMetadata(pick: CallIdentityPick, label: string) {
	const name = (('name' in pick && pick.name) || label).trim();
	return {
		...(name && { call_contact: name }),
		...('contact_id' in pick && { call_contact_id: pick.contact_id }),
		...('team_id' in pick && { call_team_id: pick.team_id }),
		...(name && 'name' in pick && pick.create_contact && { call_contact_create: true })
	};
}
