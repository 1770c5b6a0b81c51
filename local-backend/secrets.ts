import { randomBytes } from 'node:crypto';
import { Table } from './store.ts';

const secrets = new Table<{ id: number; name: string; text: string }>('secrets', {
	name: 'access tokens'
});

/** 32 random bytes in base64, the same after a restart. */
export function secret(name: string): string {
	const known = secrets.list((one) => one.name === name)[0];
	return (known ?? secrets.add({ name, text: randomBytes(32).toString('base64') })).text;
}
