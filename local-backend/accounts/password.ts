import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import * as v from 'valibot';

const LENGTH = 32;

export function hashed(password: string): string {
	const salt = randomBytes(16).toString('hex');
	return `${salt}:${scryptSync(password, salt, LENGTH).toString('hex')}`;
}

export async function matches(password: string, hash: string): Promise<boolean> {
	const [salt, key] = hash.split(':');
	const given = (await promisify(scrypt)(password, salt!, LENGTH)) as Buffer;
	return timingSafeEqual(given, Buffer.from(key!, 'hex'));
}

function weaknessOf(password: string): string | undefined {
	const missing = [
		password.length < 8 && 'at least 8 characters',
		!/[A-Z]/.test(password) && 'one uppercase letter',
		!/[a-z]/.test(password) && 'one lowercase letter',
		!/[0-9]/.test(password) && 'one number'
	].filter(Boolean);
	if (missing.length)
		return `The password needs ${new Intl.ListFormat('en-GB').format(missing as string[])}.`;
}

/** A password that somebody chooses; it is taken as it was typed. */
export const newPassword = v.pipe(
	v.string(),
	v.check(
		(password) => !weaknessOf(password),
		({ input }) => weaknessOf(input)!
	)
);
