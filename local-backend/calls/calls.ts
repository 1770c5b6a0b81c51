import { isOver, type Call, type CallStatus } from '../../src/lib/calls/call.ts';
import { refuse } from '../request.ts';
import { Table } from '../store.ts';
import { people, type Person } from '../world.ts';
import { mediaServer } from './media.ts';

/** One of the two people in a call. */
type Side = {
	id: number;
	/** The device that carries the call for them */
	device: string | null;
	muted: boolean;
	video: boolean;
	/** When their page said that it was going away */
	left_at: number | null;
};

export type CallRow = {
	id: number;
	status: CallStatus;
	caller: Side;
	callee: Side;
	placed_at: number;
	answered_at: string | null;
};

const RING_MS = 30_000;
/** How long a page may take to come back after a reload */
const RETURN_MS = 20_000;
/**
 * A device in a call asks for it every few seconds: one that doesn't has crashed, or lost the line and
 * tries for half a minute to come back
 */
const SILENT_MS = 35_000;

const table = new Table<CallRow>('calls');
const startedAt = Date.now();
/** When each side of a call last asked for anything about it */
const heardAt = new Map<string, number>();

export const roomOf = (call: CallRow) => `call-${call.id}`;
export const identityOf = (person: { id: number }) => `u${person.id}`;

const side = (id: number, device: string | null): Side => ({
	id,
	device,
	muted: false,
	video: false,
	left_at: null
});

const isInRoom = (call: CallRow, side: Side) =>
	mediaServer.isPresent(roomOf(call), identityOf(side));

function hasLeft(call: CallRow, side: Side): boolean {
	if (side.left_at === null || Date.now() - side.left_at < RETURN_MS) return false;
	return !isInRoom(call, side);
}

const voiceOf = (call: CallRow, { id }: { id: number }) => `${call.id}:${id}`;

const hear = (call: CallRow, person: Person) => heardAt.set(voiceOf(call, person), Date.now());

function isSilent(call: CallRow, side: Side): boolean {
	const since = Math.max(startedAt, Date.parse(call.answered_at!));
	const heard = heardAt.get(voiceOf(call, side)) ?? since;
	return Date.now() - heard > SILENT_MS && !isInRoom(call, side);
}

/** What time alone has done to a call shows whenever somebody looks at it. */
function settled(call: CallRow): CallRow {
	if (call.status === 'ringing' && Date.now() - call.placed_at >= RING_MS) call.status = 'missed';
	if (call.status !== 'accepted') return call;
	const sides = [call.caller, call.callee];
	if (sides.some((side) => hasLeft(call, side))) call.status = 'ended';
	else if (sides.some((side) => isSilent(call, side))) call.status = 'failed';
	return call;
}

const rolesOf = (call: CallRow, person: Person) =>
	call.caller.id === person.id
		? ({ own: 'caller', other: 'callee' } as const)
		: ({ own: 'callee', other: 'caller' } as const);

const sideOf = (call: CallRow, person: Person) => call[rolesOf(call, person).own];

export const otherIn = (call: CallRow, person: Person) =>
	people.get(call[rolesOf(call, person).other].id)!;

const isIn = (person: Person) => (call: CallRow) =>
	call.caller.id === person.id || call.callee.id === person.id;

export const callsOf = (person: Person, status: CallStatus) =>
	table
		.list(isIn(person))
		.map(settled)
		.filter((call) => call.status === status);

export function callOf(person: Person, id: unknown): CallRow {
	const call = table.get(Number(id));
	if (!call || !isIn(person)(call)) return refuse(404, 'No such call');
	settled(call);
	hear(call, person);
	return call;
}

function setSide(call: CallRow, person: Person, change: Partial<Side>) {
	call[rolesOf(call, person).own] = { ...sideOf(call, person), ...change };
}

/** A device that enters the room sends its microphone alone, whatever was on before. */
const entersWith = (device: string) => ({ device, video: false, left_at: null });

const hasMoved = (call: CallRow, person: Person, device?: string) => {
	const carrier = sideOf(call, person).device;
	return call.status === 'accepted' && !!carrier && !!device && carrier !== device;
};
const refuseMoved = () =>
	refuse(409, { code: 'call_moved', message: 'This call continued on your other device.' });

export function answer(call: CallRow, person: Person, device: string) {
	if (isOver(call)) refuse(409, 'That call has already ended.');
	if (hasMoved(call, person, device)) refuse(409, 'You answered this call on another device.');
	if (call.status === 'ringing') {
		if (call.callee.id !== person.id) refuse(409, 'This call is still ringing.');
		call.status = 'accepted';
		call.answered_at = new Date().toISOString();
	}
	setSide(call, person, entersWith(device));
}

/** Comes back into a running call, or with `takeOver` brings it here from another device. */
export function enter(call: CallRow, person: Person, device: string, takeOver: boolean) {
	if (call.status !== 'accepted') refuse(409, 'That call has already ended.');
	if (!takeOver && hasMoved(call, person, device)) refuseMoved();
	setSide(call, person, entersWith(device));
}

/**
 * Calls somebody, or takes up what already rings or runs between the two: they may call each other at
 * once, or call back after a crash that the other side hasn't noticed.
 */
export function place(caller: Person, callee: Person, device: string): CallRow {
	const open = table
		.list(isIn(caller))
		.map(settled)
		.find((call) => !isOver(call) && otherIn(call, caller).id === callee.id);
	if (!open)
		return table.add({
			status: 'ringing',
			caller: side(caller.id, device),
			callee: side(callee.id, null),
			placed_at: Date.now(),
			answered_at: null
		});
	hear(open, caller);
	if (open.status === 'accepted') enter(open, caller, device, true);
	else if (open.callee.id === caller.id) answer(open, caller, device);
	else {
		open.placed_at = Date.now();
		setSide(open, caller, entersWith(device));
	}
	return open;
}

const failures = ['media_setup_failed', 'reconnect_failed'];

export function hangUp(call: CallRow, person: Person, reason?: string, device?: string) {
	if (isOver(call)) return;
	if (hasMoved(call, person, device)) refuseMoved();
	if (reason === 'page_left' && call.status === 'accepted')
		setSide(call, person, { left_at: Date.now() });
	else if (reason && failures.includes(reason)) call.status = 'failed';
	else if (call.status === 'ringing' && call.callee.id === person.id) call.status = 'declined';
	else call.status = 'ended';
}

export function report(
	call: CallRow,
	person: Person,
	device: string,
	{ muted, video }: { muted?: boolean | null; video?: boolean | null }
) {
	if (isOver(call)) refuse(409, 'That call has already ended.');
	if (hasMoved(call, person, device)) refuseMoved();
	const now = sideOf(call, person);
	setSide(call, person, { muted: muted ?? now.muted, video: video ?? now.video });
}

/** The call as one of the two sees it. */
export function callRecord(call: CallRow, person: Person, otherParty: string): Call {
	const { own, other } = rolesOf(call, person);
	return {
		id: call.id,
		status: call.status,
		is_caller: own === 'caller',
		other_party: otherParty,
		answered_at: call.answered_at,
		active_device_id: call[own].device,
		self_muted: call[own].muted,
		self_video: call[own].video,
		other_video: call[other].video,
		video_allowed: true
	};
}
