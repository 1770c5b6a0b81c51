import { randomBytes, scrypt, scryptSync, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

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
